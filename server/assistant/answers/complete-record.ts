import type { Asked } from '../figures/asked'
import { tellsOf } from '../reading/amounts/clauses'
import { MEASURE } from '../reading/amounts/measure-words'
import { amountsSaid } from '../reading/amounts-said'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { findDays } from '../reading/when/days'

/** 2 张每张 40 */
const PIECES = new RegExp(`[每\\d一两二三四五六七八九十]+ ?${MEASURE}`, 'gu')

/** Whether a message says how much, and not for what. */
export function isOnlyAmount({ message, today }: Asked): boolean {
  const text = plainText(message)
  const amounts = amountsSaid(message, today)
  const words = blankOut(text, [...amounts, ...findDays(text, today)]).replace(PIECES, '')
  return amounts.length === 1 && !tellsOf(words)
}

/** 午饭 and, after the question how much, 35. An amount that was said before did not tell. */
export const addAmount = (former: string, { message, today }: Asked) =>
  `${blankOut(former, amountsSaid(former, today))} ${message}`

/** 给小王转账 500 and, after the question what for, 过节的红包. How it was paid matters no more. */
export const addPurpose = (former: string, { message }: Asked) =>
  `支出 ${former.replace(/转账?了?/g, '')} ${message}`
