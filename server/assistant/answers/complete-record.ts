import type { Asked } from '../figures/asked'
import { tellsOf } from '../reading/amounts/clauses'
import { amountsSaid } from '../reading/amounts-said'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { findDays } from '../reading/when/days'

/** Whether a message says how much, and not for what. */
export function isOnlyAmount({ message, today }: Asked): boolean {
  const text = plainText(message)
  const amounts = amountsSaid(message, today)
  return amounts.length === 1 && !tellsOf(blankOut(text, [...amounts, ...findDays(text, today)]))
}

/** 午饭 and, after the question how much, 35. An amount that was said before did not tell. */
export const addAmount = (former: string, { message, today }: Asked) =>
  `${blankOut(former, amountsSaid(former, today))} ${message}`
