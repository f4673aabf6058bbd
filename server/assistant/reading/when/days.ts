import { addDays, daysBetween } from '@/ledger/dates'
import { findByRules } from '../find-by-rules'
import type { Found, Place } from '../places'
import { DAY_RULES } from './day-rules'

/** One day or several: 昨天, 昨天和前天, 上周一到周五. What happened once was on the first of a range, and the last of others. */
export interface DaysNamed extends Found<string> {
  all: string[]
}

/** The days that a text names, in its order. */
export const findEachDay = (text: string, today: string) => findByRules(DAY_RULES, text, today)

export function findDays(text: string, today: string): DaysNamed[] {
  const joined: DaysNamed[] = []
  for (const day of findEachDay(text, today)) {
    const former = joined.at(-1)
    const between = former && text.slice(former.end, day.start)
    if (former && /^ ?[到至~-] ?$/.test(between!)) {
      former.all = daysFrom(former, day, text)
      former.end = day.end
    } else if (former && /^ ?(?:[和跟与、]|还有)? ?$/.test(between!)) {
      former.all.push(day.value)
      former.value = day.value
      former.end = day.end
    } else joined.push({ ...day, all: [day.value] })
  }
  return joined
}

/** 上周一到周五 lie in one week; without 上 they are the last ones that have been. */
function daysFrom(first: Found<string>, last: Found<string>, text: string): string[] {
  const isOfWeek = /周|星期|礼拜/.test(text.slice(last.start, last.end))
  const distance = daysBetween(first.value, last.value)
  const count = isOfWeek ? ((distance % 7) + 7) % 7 : distance
  const isFixed = !isOfWeek || /^[上这本]/.test(text.slice(first.start))
  const begin = isFixed ? first.value : addDays(last.value, -count)
  return Array.from({ length: Math.max(0, count) + 1 }, (_, place) => addDays(begin, place))
}

const ON_EACH = /^([^,，;；。]*?)(各|每[天日晚]|天天|都是?)/

/** Where it is said that something happened on each of several days: 昨天和前天各打车 20. */
export function findRepeats(text: string, days: DaysNamed[]): Place[] {
  return days
    .filter(({ all }) => all.length > 1)
    .flatMap(({ end }) => {
      const [, before = '', word] = ON_EACH.exec(text.slice(end)) ?? []
      const start = end + before.length
      return word ? { start, end: start + word.length } : []
    })
}

/** 前几天, 每天 and 元旦那天 tell of days, but not which. */
export const tellsOfSomeDay = (text: string) =>
  /(?:[前这]|最近)[几些两三四五六七]天|每天|天天|前阵子|那[天晚]/.test(text)
