import { DAY_RULES } from './day-rules'
import { findByRules } from '../find-by-rules'
import type { Found } from '../places'

/** The days that a text names, in its order. */
export const findEachDay = (text: string, today: string) => findByRules(DAY_RULES, text, today)

/** The same for what happened once: of 1号到3号 the first day counts. */
export function findDays(text: string, today: string): Found<string>[] {
  const joined: Found<string>[] = []
  for (const day of findEachDay(text, today)) {
    const former = joined.at(-1)
    if (former && /^ ?[到至~-] ?$/.test(text.slice(former.end, day.start))) former.end = day.end
    else joined.push(day)
  }
  return joined
}

/** 前几天 and 元旦那天 tell of a day, but not which. */
export const tellsOfSomeDay = (text: string) => /前[几些]天|前阵子|那[天晚]/.test(text)
