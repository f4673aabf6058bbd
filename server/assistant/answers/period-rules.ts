import { dayName, fullMonthName } from '@/ledger/date-names'
import {
  addDays,
  dayIn,
  mondayOf,
  monthAfter,
  monthOf,
  monthText,
  readMonth,
  weekdayOf,
} from '@/ledger/dates'
import { ALL, monthPeriod, yearPeriod, type Period } from '../../accounting/period'
import { DAY_OF_MONTH } from '../reading/when/day-rules'
import type { Rule } from '../reading/find-by-rules'
import { countOf } from '../reading/amounts/numbers'
import { FEAST, feastIn } from './feasts'

const N = '(\\d{1,2}|[一二三四五六七八九十两]{1,3})'

const spanOf = (months: [first: string, last: string], name?: string): Period => ({
  first: `${months[0]}-01`,
  last: dayIn(months[1], 31),
  name: name ?? `${fullMonthName(months[0])}至${fullMonthName(months[1])}`,
})

function quarter(year: number, count: number): Period {
  const first = monthText(year, 3 * count - 2)
  return spanOf([first, monthAfter(first, 2)], `${year}年第${'一二三四'[count - 1]}季度`)
}

const daysOf = (first: string, last: string): Period => ({
  first,
  last,
  name: `${dayName(first)}至${dayName(last)}`,
})

const lastDays = (today: string, days: number): Period => ({
  first: addDays(today, 1 - days),
  last: today,
  name: `最近 ${days} 天`,
})

/** How people name a time. */
export const PERIOD_RULES: Rule<Period>[] = [
  [/(?<![\p{Script=Han}\d])到(?:现在|目前|今天)(?:为止)?/gu, () => ALL],
  [
    /(?<=[到至])(?:现在|目前|今(?![天日年早晚儿]))(?:为止)?/g,
    (_, today) => ({ first: today, last: today, name: '今天' }),
  ],
  [
    // 圣诞礼物 are things that one buys.
    new RegExp(
      `(?:(20\\d\\d)年|(今年|去年|前年))?的?(${FEAST})(?:节|假期|长假|期间)*(?:[这那]?([2-9两二三四五六七八九十])天[长假期]*)?(?!的?(?:红包|礼))`,
      'g',
    ),
    ([year, word, name, count], today) => {
      const inYear = (of: number) => feastIn(of, name!, countOf(count))
      if (year) return inYear(Number(year))
      const latest = inYear(yearOf(word!, today))
      return word || !latest || latest.first <= today ? latest : inYear(readMonth(today).year - 1)
    },
  ],
  [
    /全部(?:历史|记录|账目|时间)|所有(?:历史|记录|账目|时间)|全?历史累?计?|累计|一直以来|(?<![年月周日号])(?:至今|以来)/g,
    () => ALL,
  ],
  [
    // 这个月中午 and 上个月底薪 are whole months.
    new RegExp(
      `(?:(?:(20\\d\\d)年|(今年|去年|前年))?${N}月份?|(上上|上|本|这)?个?月)([上中下]旬|[初末]|中(?![午餐秋药介国信行])|底(?!薪))`,
      'g',
    ),
    ([year, word, number, which, part], today) => {
      const ofYear = () => Number(year) || (word ? yearOf(word, today) : yearOfMonth(countOf(number!), today))
      const named = number ? monthOfNumber(ofYear(), countOf(number)) : undefined
      const month = named ? monthOf(named.first) : monthAfter(monthOf(today), monthsBack(which!))
      const [first, last] = { 初: [1, 10], 上: [1, 10], 中: [11, 20] }[part![0]!] ?? [21, 31]
      return daysOf(dayIn(month, first!), dayIn(month, last!))
    },
  ],
  [
    new RegExp(`(20\\d\\d)(?:-(\\d{2})(?!-?\\d)|年${N}月(?!${DAY_OF_MONTH})份?)`, 'g'),
    ([year, written, spoken]) => monthOfNumber(Number(year), countOf(written || spoken!)),
  ],
  [
    // The second day is in the month of the first.
    new RegExp(`(?:(上上|上|本|这)个?月|${N}月)的?${N}[日号]?(?:到|至|[-~])${N}[日号]`, 'g'),
    ([which, month, first, last], today) => {
      const present = monthOf(today)
      const named = month ? monthOfNumber(yearOfMonth(countOf(month), today), countOf(month)) : undefined
      const of = named ? monthOf(named.first) : monthAfter(present, monthsBack(which!))
      return daysOf(dayIn(of, countOf(first!)), dayIn(of, countOf(last!)))
    },
  ],
  [
    // 一二月份, 1到3月.
    /(今年|去年|前年)?(?<![\d一二三四五六七八九十])(?:(十一?|[一二三四五六七八九])([二三四五六七八九]|十[一二]?)|(\d{1,2})[、到至~-](\d{1,2}))月份?(?!\d)/g,
    ([word, one, other, first, last], today) => {
      const [from, to] = [countOf(one || first), countOf(other || last)]
      if (from >= to || to > 12) return undefined
      const year = word ? yearOf(word, today) : yearOfMonth(to, today)
      return spanOf([monthText(year, from), monthText(year, to)])
    },
  ],
  [/(去年|今年)年?初|年初/g, ([year], today) => monthPeriod(monthText(yearOf(year!, today), 1))],
  [
    /(去年|前年)的?(?:这个?|本)月/g,
    ([year], today) => monthPeriod(monthText(yearOf(year!, today), readMonth(today).month)),
  ],
  [
    new RegExp(`(今年|去年|前年)${N}月(?!${DAY_OF_MONTH})份?`, 'g'),
    ([year, month], today) => monthOfNumber(yearOf(year!, today), countOf(month!)),
  ],
  [
    new RegExp(`(?<![\\d个近])${N}月(?!${DAY_OF_MONTH}|饼|租|票|卡)份?`, 'g'),
    ([month], today) => monthOfNumber(yearOfMonth(countOf(month!), today), countOf(month!)),
  ],
  [
    new RegExp(`(上上|上|本|这|当)个?月(?!的?${DAY_OF_MONTH})`, 'g'),
    ([which], today) => monthPeriod(monthAfter(monthOf(today), monthsBack(which!))),
  ],
  [
    new RegExp(`(?:最近|近|过去|这)${N}个?(天|日|周|个月|月|年)`, 'g'),
    ([count, unit], today) => {
      if (unit!.includes('月')) {
        const months = `最近 ${countOf(count!)} 个月`
        return {
          first: addDays(dayIn(monthAfter(monthOf(today), -countOf(count!)), Number(today.slice(8))), 1),
          last: today,
          name: months,
        }
      }
      return lastDays(today, countOf(count!) * ({ 周: 7, 年: 365 }[unit!] ?? 1))
    },
  ],
  [
    /(?:最近|近|过去)(?:半年)/g,
    (_, today) => spanOf([monthAfter(monthOf(today), -5), monthOf(today)], '最近 6 个月'),
  ],
  [/近期|最近(?!有|的?一?[次笔])|近来/g, (_, today) => lastDays(today, 30)],
  [
    /(本|这|上|今年|去年)?个?(?:第?([一二三四1-4]))?季度?/g,
    ([which, count], today) => {
      if (!which && !count) return undefined
      const { year, month } = readMonth(today)
      if (count) return quarter(which === '去年' ? year - 1 : year, countOf(count))
      const present = Math.ceil(month / 3)
      if (which !== '上') return quarter(year, present)
      return present > 1 ? quarter(year, present - 1) : quarter(year - 1, 4)
    },
  ],
  [
    /(今年|去年)?(上|下)半年/g,
    ([which, half], today) => {
      const year = yearOf(which!, today)
      const [first, last] = half === '上' ? [1, 6] : [7, 12]
      return spanOf([monthText(year, first), monthText(year, last)], `${year}年${half}半年`)
    },
  ],
  [
    // 房租一年多少, 年收入多少.
    /(?<!年的?)全年|一年(?=.{0,3}(?:多少|花|要))|(?<![\d\p{Script=Han}])年(?=收入|支出)/gu,
    (_, today) => yearPeriod(readMonth(today).year),
  ],
  [/(今年|本年|去年|前年)(?!同)/g, ([year], today) => yearPeriod(yearOf(year!, today))],
  [new RegExp(`(20\\d\\d)(?!年? ?${N}月|-?\\d)年?`, 'g'), ([year]) => yearPeriod(Number(year))],
  [
    /(上上|上|这|本)?个?周末/g,
    ([which], today) => {
      // The one that has begun, or has been.
      const saturday = addDays(mondayOf(today), weekdayOf(today) === 6 || weekdayOf(today) === 0 ? 5 : -2)
      const isPresent = saturday > addDays(today, -2)
      const weeks = { 上上: isPresent ? 2 : 1, 上: isPresent ? 1 : 0 }[which!] ?? 0
      const first = addDays(saturday, -7 * weeks)
      return { first, last: addDays(first, 1), name: `${dayName(first)}的周末` }
    },
  ],
  [
    /(上上|上|本|这)个?(?:周|星期|礼拜)(?![一二三四五六日天末])/g,
    ([which], today) => {
      const first = addDays(mondayOf(today), { 上上: -14, 上: -7 }[which!] ?? 0)
      const name = { 上上: '上上周', 上: '上周' }[which!] ?? '本周'
      return { first, last: addDays(first, 6), name }
    },
  ],
]

function yearOf(word: string, today: string): number {
  return readMonth(today).year + ({ 去年: -1, 前年: -2 }[word] ?? 0)
}

const monthsBack = (word: string) => ({ 上上: -2, 上: -1 })[word] ?? 0

/** A month without a year is the last one that has begun. */
function yearOfMonth(month: number, today: string): number {
  const { year, month: present } = readMonth(today)
  return month > present ? year - 1 : year
}

const monthOfNumber = (year: number, month: number) =>
  month >= 1 && month <= 12 ? monthPeriod(monthText(year, month)) : undefined
