import { monthOf, readMonth } from '@/ledger/dates'
import { monthPeriod, periodAfter, yearBefore, type Period } from '../../accounting/period'

/** 和去年比 names what to compare with; 去年3月 is a month like others. */
const WITH_LAST_YEAR = /同比|去年同|[和与跟比]去年(?!的?\d|的?[一二三四五六七八九十]+月)/
const WITH_THE_FORMER = /[和与跟比]上/

/** The two periods that a question compares, the later first. Where it names only one, the other follows from it. */
export function pairUp(periods: Period[], text: string, today: string): [Period, Period] {
  const isYears = WITH_LAST_YEAR.test(text)
  const lastYear = `${readMonth(today).year - 1}年`
  const [one, other] = isYears ? periods.filter(({ name }) => name !== lastYear) : periods
  if (one && other) return one.first < other.first ? [other, one] : [one, other]
  if (one && !isYears && WITH_THE_FORMER.test(text)) return [periodAfter(one, 1), one]
  const now = one ?? monthPeriod(monthOf(today))
  return [now, isYears ? yearBefore(now) : periodAfter(now, -1)]
}
