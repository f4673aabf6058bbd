import { THING } from '../thing'
import { MEASURE } from './measure-words'
import { NEXT } from './next-words'

/** 三五个 and 3-5岁 count something, 5g and 15pro are names. */
const GOES_ON = new RegExp(`^(?: ?${MEASURE}|[-~]\\d|(?!x ?\\d)[a-z]|亿|\\ufe0f)`, 'u')
/** As in a4 or 尾号1234, but not in aa88. */
const IN_A_NAME =
  /(?:(?<!(?:^|[^a-z])a)[a-z]|(?:第|初|尾号|末四位|[卡单编房]号|[栋幢]|单元|验证码|密码|身高|体重|气温|\d[.-])(?:是|为)?[:：]? ?)$/
const DEVICE = /(?:iphone|ipad|switch|mate|windows|macbook|watch) ?$/
/** 早 5 午 15 晚 20: in 午 15 晚 nobody counts nights. */
const MEAL = /(?<![今明昨前])[早午晚] ?$/

const PAID = new RegExp(`(?:[花付交了]|花费|${THING}) ?$`)
const ENDS = new RegExp(`^ *${NEXT.source}`, 'u')

/** Whether a number is money though nobody says 元 or 块. */
export function isBareAmount(number: string, before: string, after: string): boolean {
  if (MEAL.test(before)) return true
  if (IN_A_NAME.test(before) || (DEVICE.test(before) && /^\d{1,2}$/.test(number))) return false
  const hasCents = /\.\d\d$/.test(number)
  if (GOES_ON.test(after) && !hasCents) return false
  if (/\d/.test(number)) return !/^0\d/.test(number)
  // Words are full of 一 and 三, so spoken amounts have tens at least.
  return number.length > 1 && /[十百千万]/.test(number) && (ENDS.test(after) || PAID.test(before))
}
