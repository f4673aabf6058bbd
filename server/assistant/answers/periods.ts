/*
 * Finds the stretches of time in a question. Rule matches come first, then single days in what
 * they leave. All are sorted by position, joined where only a range word lies between, and at last
 * stretched to today before 以来 or 以后. Positions found in the blanked text are used on the
 * original, so blankOut has to keep its length.
 */
import { dayName } from '@/ledger/date-names'
import type { Period } from '../../accounting/period'
import { findEachDay } from '../reading/when/days'
import { findByRules } from '../reading/find-by-rules'
import { blankOut, type Found } from '../reading/places'
import { PERIOD_RULES } from './period-rules'

/** The periods that a question names, in its order. A single day is one, too. */
export function findPeriods(text: string, today: string): Found<Period>[] {
  const found = findByRules(PERIOD_RULES, text, today)
  const days = findEachDay(blankOut(text, found), today).map(({ value, ...place }) => ({
    ...place,
    value: { first: value, last: value, name: dayName(value) },
  }))
  // joinRanges compares neighbours only, so they must stand as in the text.
  const periods = [...found, ...days].sort((a, b) => a.start - b.start)
  return joinRanges(periods, text).map((period) => reachToday(period, text, today))
}

/** 今年以来 and 3月5日以后 go as far as 今年到今天. */
function reachToday(period: Found<Period>, text: string, today: string): Found<Period> {
  const [since] = /^(?:以来|[以之]后)/.exec(text.slice(period.end)) ?? []
  // What starts after today stays as it is, or it would end before it begins.
  if (!since || period.value.first > today) return period
  const value = rangeOf(period.value, { first: today, last: today, name: '今天' })
  return { ...period, end: period.end + since.length, value }
}

/**
 * An earlier end gives way: 1月至3月 stretched to 今天 becomes 1月至今天.
 */
const rangeOf = ({ first, name }: Period, to: Period): Period => ({
  first,
  last: to.last,
  name: `${name.replace(/（.*）$|至.*$/, '')}至${to.name}`,
})

/** 1月到3月 is one period. */
function joinRanges(found: Found<Period>[], text: string): Found<Period>[] {
  const joined: Found<Period>[] = []
  for (const period of found) {
    const former = joined.at(-1)
    const isRange = former && /^(?:[以之]后)? *(?:到|至|~|—|-) *$/.test(text.slice(former.end, period.start))
    // 3月到1月 of one year runs backwards and stays two periods.
    if (isRange && former.value.first <= period.value.first) {
      former.value = rangeOf(former.value, period.value)
      former.end = period.end
    } else joined.push(period)
  }
  return joined
}
