import { tellsOf } from './clauses'
import type { Amount } from './find-amounts'
import { MEASURE } from './measure-words'

const COUNT = '(?:[2-9]|\\d{2,}|[两二三四五六七八九十])'

/** 15一杯 and 4块一斤买5斤, but in 午15 晚20 nobody counts nights. */
const PER_PIECE = new RegExp(
  `^ ?(?:[一每/]|1)? ?(?:${MEASURE})(?![\\p{L}\\d])|^ ?[一每/] ?(?:${MEASURE})(?=[\\d一两二三四五六七八九十买要吃])`,
  'u',
)
const EACH = new RegExp(`(?:单价|每(?![人位])${MEASURE}) ?$`, 'u')
const ONE_OF = new RegExp(`一(${MEASURE}) ?$`, 'u')
const SEVERAL = new RegExp(`${COUNT} ?${MEASURE}`, 'u')
const PIECES = new RegExp(`(?:\\d+|[一两二三四五六七八九十每/])? ?${MEASURE}[半多]?`, 'gu')
const GETS = /[买要来点称做住吃喝拿]了?/g
/** 早饭和午饭各 10; of people each pays for himself. */
const OF_EACH = /(?<![人们])各(?:[花买用]了?)? ?$/
const TIMES = /\d ?[元块]? ?[x×*] ?\d/

/** The amounts without the prices of single pieces, as far as what all of them cost is said, too. */
export function dropPrices(amounts: Amount[], text: string): Amount[] {
  const costs = amounts.filter((amount) => !isPrice(amount, text))
  return amounts.filter(
    (amount) => costs.includes(amount) || !costs.some((cost) => areOfOneThing(amount, cost, text)),
  )
}

/** Whether one would have to multiply to know what was paid. */
export const isPriceOnly = (amounts: Amount[], text: string) =>
  TIMES.test(text) ||
  amounts.some(({ start }) => OF_EACH.test(text.slice(0, start))) ||
  (SEVERAL.test(text) && amounts.some((amount) => isPrice(amount, text)))

function isPrice(amount: Amount, text: string): boolean {
  const before = text.slice(0, amount.start)
  // 一个15一个20 tells the pieces one by one.
  const isPerPiece = PER_PIECE.test(text.slice(amount.end)) && !ONE_OF.test(before)
  return isPerPiece || EACH.test(before) || isOneOfSeveral(before, text)
}

/** 买了 2 杯，一杯 18. Where each has its own price, the pieces are told one by one. */
function isOneOfSeveral(before: string, text: string): boolean {
  const measure = ONE_OF.exec(before)?.[1]
  if (!measure) return false
  const isSaidOnce = text.split(`一${measure}`).length === 2
  return isSaidOnce && new RegExp(`${COUNT} ?${measure}`, 'u').test(text)
}

/** Between 苹果 5 块一斤 and 15 nothing else is named: 买了 3 斤，一共. */
function areOfOneThing(one: Amount, other: Amount, text: string): boolean {
  const [former, latter] = one.start < other.start ? [one, other] : [other, one]
  return !tellsOf(text.slice(former.end, latter.start).replace(PIECES, '').replace(GETS, ''))
}
