import { oneOf } from '../one-of'
import { blankOut } from '../places'
import { correctsAmount, isDeducted, lastClause } from './clauses'
import type { Amount } from './find-amounts'

/** 原价 100 and 满 100 减 20 were not paid. */
const NOT_PAID = oneOf`
  原价 标价 吊牌价 市场价 油价 [充满存][^,，。]{0,6}送 (?<!加)满 [减抵] 立减 优惠 便宜 抵扣 打折 省下?
  余额 里还?有 还剩 剩下? 预算 限额 不是 超过? 比[^,，。]{1,8}[多少] (?<!不)[多少]花`
const BEFORE_UNPAID = new RegExp(`${NOT_PAID.source}了?[是为]? ?$`, 'u')

/** Beside what was paid, these say how; alone they are paid themselves. */
const VOUCHER = /^ ?的?(?:优惠|抵用|代金|现金|满减|折扣)券/
const HANDED_OVER = /(?:[带拿用]了?|给了) ?$/
const SPENT_OF_IT = /^[只就才]?[花买]了 ?$/

/** Leaves out what was named and not paid: 原价 199，用了 20 的券，带了 200 花了 179. */
export function dropUnpaid(amounts: Amount[], text: string): Amount[] {
  const isAside = ({ start, end }: Amount, next?: Amount) =>
    VOUCHER.test(text.slice(end)) ||
    isDeducted(text.slice(0, start), text.slice(end)) ||
    (next && HANDED_OVER.test(text.slice(0, start)) && SPENT_OF_IT.test(text.slice(end, next.start)))
  return amounts.filter(
    (amount, index) =>
      !BEFORE_UNPAID.test(text.slice(0, amount.start)) &&
      (amounts.length < 2 || !isAside(amount, amounts[index + 1])),
  )
}

/** Leaves out what the next amount replaces: 饭钱 264，AA 下来 88, or 25，不对，28. `all` may be others between them. */
export function dropReplaced(amounts: Amount[], all: Amount[], text: string): Amount[] {
  const others = all.filter((amount) => !amounts.includes(amount))
  const words = blankOut(text, others)
  return amounts.filter(({ end }, index) => {
    const next = amounts[index + 1]
    return !next || !correctsAmount(lastClause(words.slice(end, next.start)))
  })
}

const BOUGHT_FOR = /[花付]了? ?$/
const REDUCED =
  /^ ?(?:[,，] ?(?:又|还|再)?减了?\s*\d|[,，]? ?(?:优惠|便宜)了?\s*\d|[,，]? ?打了?[\d.一二三四五六七八九]+折)/

/** Whether a price was lowered, and nobody says what was paid in the end: 299 打 8 折. */
export const isReduced = (amounts: Amount[], text: string) =>
  amounts.some(({ start, end }, index) => {
    const next = amounts[index + 1]
    const isSaid = next && correctsAmount(lastClause(text.slice(end, next.start)))
    return !isSaid && !BOUGHT_FOR.test(text.slice(0, start)) && REDUCED.test(text.slice(end))
  })
