import { ONE, readFigure } from '@/ledger/figures'
import { isIn } from '../places'
import { SEPARATOR } from './clauses'
import type { Amount } from './find-amounts'

const TIMES = /^ ?[元块]? ?(?:[x×*]|乘以?) ?(\d+(?:\.\d+)?)(?![\d.]) ?[元块]?/
const MINUS = /^ ?立?减[去掉了]? ?$/
/** Of a coupon these are the terms: 满 100 减 20. */
const TERMS = /满 ?$/
const PRICE = /(?:原价|标价|吊牌价)[是为]? ?$/
/** 299 减了 50，花了 249 says what it comes to as well, and 24*3，45 元 that 24 was no price. ¥ stands for that amount. */
const RESULT = /^[\s,，]*(?:[花付]了? ?¥(?!\p{Script=Han})|¥ ?(?:$|[,，;；。\n]))/u

/** The amounts with one in place of two that people leave us to reckon: 18*2, 129 减 20. */
export function reckon(amounts: Amount[], text: string): Amount[] {
  const reckoned: Amount[] = []
  for (const amount of amounts) {
    const former = reckoned.at(-1)
    if (former && amount.start < former.end) continue
    const isLess = former && former.value > amount.value && !TERMS.test(text.slice(0, former.start))
    const isRepeated = former?.value === amount.value && amounts.filter(isIn(former)).length > 1
    if (isLess && MINUS.test(text.slice(former.end, amount.start))) {
      former.start -= PRICE.exec(text.slice(0, former.start))?.[0].length ?? 0
      former.value -= amount.value
      former.end = amount.end
    } else if (isRepeated && saysResult(amount, former.end, text)) {
      former.end = amount.end
    } else reckoned.push(multiply(amount, amounts, text))
  }
  return reckoned
}

const saysResult = ({ start, end }: Amount, from: number, text: string) =>
  RESULT.test(`${text.slice(from, start)}¥${text.slice(end)}`)

/** A carpet of 5*3 for 200 has a size. */
function multiply(amount: Amount, amounts: Amount[], text: string): Amount {
  const [factor, count] = TIMES.exec(text.slice(amount.end)) ?? []
  if (!factor) return { ...amount }
  const end = amount.end + factor.length
  const value = (amount.value * readFigure(count!)!) / ONE
  const isAlone = amounts.every(
    (other) =>
      (amount.start <= other.start && other.start < end) ||
      SEPARATOR.test(
        other.start < amount.start ? text.slice(other.end, amount.start) : text.slice(end, other.start),
      ),
  )
  const next = amounts.find(({ start }) => start >= end)
  const isOther = next && next.value !== value && saysResult(next, end, text)
  return isAlone && !isOther ? { ...amount, end, value } : { ...amount }
}
