import { ONE } from '@/ledger/figures'
import { tellsOf } from './clauses'
import type { Amount } from './find-amounts'
import { MEASURE } from './measure-words'
import { NUMBER, readNumber } from './numbers'

const COUNT = '(?:[2-9]|\\d{2,}|[两二三四五六七八九十])'

/** 15一杯 and 4块一斤买5斤, but in 午15 晚20 nobody counts nights. */
const PER_PIECE = new RegExp(
  `^ ?(?:[一每/]|1)? ?(?:${MEASURE})(?![\\p{L}\\d])|^ ?[一每/] ?(?:${MEASURE})(?=[\\d一两二三四五六七八九十买要吃住停玩坐的])`,
  'u',
)
const EACH = new RegExp(`(?:单价|每(?![人位])${MEASURE}) ?$`, 'u')
const ONE_OF = new RegExp(`一(${MEASURE}) ?$`, 'u')
const SEVERAL = new RegExp(`${COUNT} ?${MEASURE}`, 'u')
const TREATS = /我(?:请|买单|付的|掏)|请客/
/** 两张 50 的票. */
const SEVERAL_OF = new RegExp(`${COUNT} ?(?!\\S?[天日周月年号点人位])${MEASURE} ?$`, 'u')
const PIECES = new RegExp(`(?:\\d+|[一两二三四五六七八九十每/])? ?${MEASURE}[半多]?`, 'gu')
const GETS = /[买要来点称做住吃喝拿]了?/g
/** 早饭和午饭各 10; of people each pays for himself. */
const OF_EACH = /(?<![人们])各(?:[花买用]了?)? ?$/
const TIMES = /^ ?[元块]? ?(?:[x×*]|乘以?) ?\d/

/** The amounts without the prices of single pieces, as far as what all of them cost is said, too. */
export function dropPrices(amounts: Amount[], text: string): Amount[] {
  const costs = amounts.filter((amount) => !isPrice(amount, text))
  return amounts.filter(
    (amount) => costs.includes(amount) || !costs.some((cost) => areOfOneThing(amount, cost, text)),
  )
}

/** The amounts with what all pieces cost in place of the price of one: 两张每张 40. */
export const reckonPrices = (amounts: Amount[], text: string) =>
  amounts.map((amount) => (isPrice(amount, text) ? timesPieces(amount, amounts, text) : amount))

const PIECE_BEFORE = new RegExp(`(?:单价|人均|[每一](${MEASURE}))[是要]? ?$`, 'u')
const PIECE_BEHIND = new RegExp(`^ ?(?:[一每/]|1)? ?(${MEASURE})|^的`, 'u')

/** The price stays where the number of its pieces isn't said beside it, or not exactly. Of people most pay for themselves. */
function timesPieces(price: Amount, amounts: Amount[], text: string): Amount {
  const before = PIECE_BEFORE.exec(text.slice(0, price.start))
  const behind = before ? null : PIECE_BEHIND.exec(text.slice(price.end))
  const piece = before?.[1] ?? behind?.[1] ?? MEASURE
  const start = price.start - (before?.[0].length ?? 0)
  const end = price.end + (behind?.[0].length ?? 0)
  const place = amounts.indexOf(price)
  const [from, to] = [amounts[place - 1]?.end ?? 0, amounts[place + 1]?.start]
  const around = `${text.slice(from, start)}，${text.slice(end, to)}`
  const [count, another] = [...around.matchAll(new RegExp(`(${NUMBER})(?: ?${piece}(半|多)?)`, 'gu'))]
  if (!count || another || count[2] || (/[人位]/.test(count[0]) && !TREATS.test(text))) return price
  return { ...price, start, end, value: (price.value * readNumber(count[1]!)!) / ONE }
}

/** Whether one would have to multiply to know what was paid. */
export const isPriceOnly = (amounts: Amount[], text: string) =>
  amounts.some(({ end }) => TIMES.test(text.slice(end))) ||
  amounts.some(({ start }) => OF_EACH.test(text.slice(0, start))) ||
  (SEVERAL.test(text) && amounts.some((amount) => isPrice(amount, text)))

function isPrice(amount: Amount, text: string): boolean {
  const before = text.slice(0, amount.start)
  // 一个15一个20 tells the pieces one by one.
  const isPerPiece = PER_PIECE.test(text.slice(amount.end)) && !ONE_OF.test(before)
  const isOfEach = /^的\p{Script=Han}/u.test(text.slice(amount.end)) && SEVERAL_OF.test(before)
  const isOfGuest = TREATS.test(text) && /(?:人均|每[人位]) ?$/.test(before)
  return isPerPiece || isOfEach || isOfGuest || EACH.test(before) || isOneOfSeveral(before, text)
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
