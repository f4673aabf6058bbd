import { addDays, daysBetween } from '@/ledger/dates'
import { findByRules } from '../find-by-rules'
import { oneOf } from '../one-of'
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

/** 12月电费 and 这个月的工资 say which bill it is, and not when it was paid. */
const BILL =
  '(?:份?的?(?:[^买交付去]{0,3}[费租贷险]|水电|工资|奖金|社保|公积金|低保|养老金|退休金|房钱|月供|按揭))'
const MANY = '[几两半\\d一二三四五六七八九十]'

/** Times that tell of days, but not which. */
const SOME_DAY = oneOf`
  (?:[前这那]|最近|过去)${MANY}[天周] 前些(?:天|日子) 每天 天天 [前这那]一?(?:阵子|段时间) 那[天晚]
  (?<!比)上上?个?(?:周|星期|礼拜|月|季度?|学期|半年) [这本]个?(?:周|星期|礼拜|季度?|学期) (?<!比)[前去]年 年前 [年月][初底](?!薪)
  (?:[这本]个?月|今年|${MANY}月(?![饼票卡嫂]))(?!${BILL}) ${MANY}个?多?[天周月年](?:以|之)?前 (?<!比)上[次回]
  (?<![^\s,，])[之以]前 (?<!离\S{0,4})最近(?!的)
  (?:[寒暑]假|国庆|(?<![^\s,，年])十一|五一|春节|过年|中秋|端午|清明|元旦)(?:节|长?假期?)*(?:期间|的?时候|(?=[去回出在跟和带]))`

/** Whether words tell of a time without naming its day: 前几天, 上周, 去年. */
export const tellsOfSomeDay = (text: string) => SOME_DAY.test(text)

/** Of 周末 and 一个月前 the day is a guess. */
export const isAboutDay = (name: string) => /末$|[周期拜月](?:以|之)?前$/.test(name)
