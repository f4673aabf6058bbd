import { dateOf } from '@/ledger/calendar'
import { addDays, dayIn, mondayOf, monthAfter, monthOf, readMonth, weekdayOf } from '@/ledger/dates'
import { MEASURE } from '../amounts/measure-words'
import { countOf } from '../amounts/numbers'
import type { Rule } from '../find-by-rules'
import { oneOf } from '../one-of'

const N = '([0-9]{1,2}|[一二两三四五六七八九十]{1,3})'
/** 3月15打车 is a day, but 3月15元 was paid. */
const GOES_ON = `[\\d.]| ?(?:元(?!宵|旦)|[块毛角分万千百]|${MEASURE})`
/** 3月15 and 三月十五 say no 日, but in 三月一共 no day is named. */
export const DAY_OF_MONTH = `${N}(?:[日号]|(?<=\\d|十.?)(?!${GOES_ON}))`
/** 3号线, 95号油 and 三日游 name no day; 3号线上购物, 5号油费 and 5日游泳 do. */
const NO_DAY = oneOf`
  号(?:停车[场库位]|[出入]口|窗口|车[厢库位]|航站|包[间厢]|宿舍|公寓|线(?![上下])|楼(?![上下])|院(?!线)|店(?!里)|房(?![租贷东])|门(?![票诊])|油(?![费钱])|汽油|电(?![费影话])|机(?![票场])|球(?![鞋场])|[桌床馆铺])
  日(?:元(?![旦宵])|圆(?!珠)|游(?![泳戏乐])|内(?![衣裤存])|用品|租(?![房车]))`
const DAY = `(?!${NO_DAY.source})[号日]`
const WEEKDAYS = '日一二三四五六'
const WORDS: Record<string, number> = { 大前: -3, 前: -2, 昨: -1, 今: 0, 刚: 0, 明: 1, 大后: 3, 后: 2 }

/** How people name a day. One without a month is the last that has been. */
export const DAY_RULES: Rule<string>[] = [
  [
    new RegExp(`(?<!\\d)(20\\d\\d)(?:[-/.年]${N}[-/.月]${N}[日号]?|(\\d\\d)(\\d\\d))(?!\\d)`, 'g'),
    ([year, month, day, shortMonth, shortDay]) =>
      dateOf(Number(year), countOf(month || shortMonth), countOf(day || shortDay)),
  ],
  [
    new RegExp(`(去年|前年|今年)?${N}月(?:份的?)?${DAY_OF_MONTH}`, 'g'),
    ([year, month, day], today) => {
      const years = { 去年: -1, 前年: -2, 今年: 0 }[year!]
      return years === undefined
        ? nearestDay(countOf(month), countOf(day), today)
        : dateOf(readMonth(today).year + years, countOf(month), countOf(day))
    },
  ],
  [
    new RegExp(
      `(上上个?月|上个?月|这个月|本月)?的?(?<![\\d.]|[\\d一二三四五六七八九十]月|周|星期|礼拜|每月|每个月)${N}${DAY}`,
      'g',
    ),
    ([when, day], today) => {
      const inMonth = (back: number) => {
        const { year, month } = readMonth(monthAfter(monthOf(today), -back))
        return dateOf(year, month, countOf(day))
      }
      if (!when) return latest([inMonth(0), inMonth(1), inMonth(2)], today)
      return inMonth(when.startsWith('上上') ? 2 : when.startsWith('上') ? 1 : 0)
    },
  ],
  [
    /(?<![\d./])(\d{1,2})\/(\d{1,2})(?![\d/.])/g,
    ([month, day], today) => nearestDay(Number(month), Number(day), today),
  ],
  [
    // 3.16 打车 20, 3-16 打车 20 and 0316 打车 20 are lines of a list; in 3.5 早餐 the number was paid.
    new RegExp(
      `(?<=^|\\n)(?!7-11)(\\d{1,2})(?:[.-]|(?<=0\\d)(?=\\d\\d))(\\d{1,2})(?!${GOES_ON})(?= *\\n?\\p{Script=Han}[^\\n]*\\d[元块]? *(?:$|\\n))`,
      'gu',
    ),
    ([month, day], today) => nearestDay(Number(month), Number(day), today),
  ],
  [
    new RegExp(`${N}(天|个?(?:周|星期|礼拜)|个月)(?:以|之)?前`, 'g'),
    ([count, unit], today) =>
      unit === '个月'
        ? dayIn(monthAfter(monthOf(today), -countOf(count)), Number(today.slice(8)))
        : addDays(today, -countOf(count) * (unit === '天' ? 1 : 7)),
  ],
  [
    /(大前|(?<![之以目])前|昨|今|明|大后|(?<![以然之最随])后)(?:天|日|晚上?|夜|早上?|儿个?)|(刚)(?:刚|才)/g,
    ([word, just], today) => addDays(today, WORDS[word || just!]!),
  ],
  [
    // 疯狂星期四 is a meal, and 记一下周一 means no week to come.
    /(?<!疯狂)(上上|上|这|本|(?<!一)下)?个?(?:周|星期|礼拜)([一二三四五六日天末])/g,
    ([week, name], today) => {
      const weekday = name === '天' ? 0 : name === '末' ? 6 : WEEKDAYS.indexOf(name!)
      if (!week) return addDays(today, -((weekdayOf(today) - weekday + 7) % 7))
      const weeks = { 上上: -2, 上: -1, 下: 1 }[week] ?? 0
      return addDays(mondayOf(today), 7 * weeks + ((weekday + 6) % 7))
    },
  ],
]

const latest = (dates: (string | undefined)[], today: string) =>
  dates.find((date) => date && date <= today) ?? dates.find(Boolean)

/** In March, 3月5日 may lie a few days ahead, but 12月25日 has been. */
function nearestDay(month: number, day: number, today: string): string | undefined {
  const { year } = readMonth(today)
  const distance = (date: string) => Math.abs(Date.parse(date) - Date.parse(today))
  return [dateOf(year, month, day), dateOf(year - 1, month, day)]
    .filter((date) => date !== undefined)
    .sort((a, b) => distance(a) - distance(b))[0]
}
