import { dayName } from '@/ledger/date-names'
import type { Period } from '../../accounting/period'
import { findEachDay } from '../reading/when/days'
import { findByRules } from '../reading/find-by-rules'
import { blankOut, type Found } from '../reading/places'
import { PERIOD_RULES } from './period-rules'

/** The periods that a question names, in its order. A single day is one, too. */
export function findPeriods(text: string, today: string): Found<Period>[] {
  // 今年以来 goes as far as 今年到今天.
  const plain = text.replace(/(?<=[年月周日号])以来/g, '到今')
  const found = findByRules(PERIOD_RULES, plain, today)
  const days = findEachDay(blankOut(plain, found), today).map(({ value, ...place }) => ({
    ...place,
    value: { first: value, last: value, name: dayName(value) },
  }))
  return joinRanges(
    [...found, ...days].sort((a, b) => a.start - b.start),
    plain,
  )
}

/** 1月到3月 is one period. */
function joinRanges(found: Found<Period>[], text: string): Found<Period>[] {
  const joined: Found<Period>[] = []
  for (const period of found) {
    const former = joined.at(-1)
    const isRange = former && /^ *(?:到|至|~|—|-) *$/.test(text.slice(former.end, period.start))
    if (isRange && former.value.first <= period.value.first) {
      const { first, name } = former.value
      const beginning = name.replace(/（.*）$|至.*$/, '')
      former.value = { first, last: period.value.last, name: `${beginning}至${period.value.name}` }
      former.end = period.end
    } else joined.push(period)
  }
  return joined
}
