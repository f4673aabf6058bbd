import { lastClause, saysSomething, SEPARATOR, tellsOf } from './amounts/clauses'
import type { Amount } from './amounts/find-amounts'
import { isIn, type Place } from './places'

/** One thing that was paid: its amount, and the stretch of text that tells of it. */
export interface Item extends Place {
  amount: Amount
}

const OF_ALL = /^ *(?:这些|以上)?(?:都|全部|全是|一共|总共|合计|总计|共计|加起来)/

/** Tells the things apart that were paid with these amounts. `when` says where the text, now blank there, named a time. */
export const findItems = (text: string, paid: Amount[], amounts: Amount[], when: Place[]): Item[] =>
  joinClauses(splitClauses(text, amounts), paid, text, when)

function splitClauses(text: string, amounts: Amount[]): Place[] {
  const cuts = [...text.matchAll(new RegExp(SEPARATOR, 'g'))].filter(
    ({ index }) => !amounts.some(({ start, end }) => start <= index && index < end),
  )
  const starts = [0, ...cuts.map((cut) => cut.index + cut[0].length)]
  const ends = [...cuts.map(({ index }) => index), text.length]
  return starts.map((start, index) => ({ start, end: ends[index]! }))
}

/** Every clause without an amount belongs to one that has: mostly to the next, which then says little itself. */
function joinClauses(clauses: Place[], amounts: Amount[], text: string, when: Place[]): Item[] {
  const items: Item[] = []
  let waiting: number | undefined
  for (const clause of clauses) {
    const own = amounts.filter(isIn(clause))
    const words = text.slice(clause.start, clause.end)
    const tellsWhenOnly = !saysSomething(words) && when.some(isIn(clause))
    if (own.length) {
      const parts = splitClause(clause, own, text)
      if (waiting !== undefined) parts[0]!.start = waiting
      items.push(...parts)
      waiting = undefined
    } else if (tellsWhenOnly || (saysSomething(words) && !OF_ALL.test(words))) {
      const next = amounts.find(({ start }) => start >= clause.end)
      // 周六：超市 186；周日：聚餐 260.
      const leads = next && (tellsWhenOnly || !items.length || saysLittle(text, clauses, next))
      if (leads) waiting ??= clause.start
      else if (items.length) items.at(-1)!.end = clause.end
    }
  }
  return items
}

function saysLittle(text: string, clauses: Place[], amount: Amount): boolean {
  const clause = clauses.find(({ start, end }) => start <= amount.start && amount.start < end)!
  const words = text.slice(clause.start, amount.start) + text.slice(amount.end, clause.end)
  return !tellsOf(words)
}

/** 早餐8午餐25 names things first, 8块早餐25块午餐 amounts. */
function splitClause({ start, end }: Place, amounts: Amount[], text: string): Item[] {
  const says = (from: number, to: number) => tellsOf(text.slice(from, to))
  const amountsFirst = amounts.length > 1 && !says(start, amounts[0]!.start)
  return amounts.map((amount, index) => ({
    amount,
    start: index ? (amountsFirst ? amount.start : amounts[index - 1]!.end) : start,
    end: index === amounts.length - 1 ? end : amountsFirst ? amounts[index + 1]!.start : amount.end,
  }))
}

const BOUGHT = /[买订定点交充办付花](?!的)/
const GIVEN_BACK = /^[\s,，]*(?:又|后来|然后|结果|但是?|不过|最后|不合适|已经|都|给)*退(?:了|掉|货|款|回)/

/** 买了件衣服 200 又退了 is an expense and an income: whoever hears only of the second believes that money came in. */
export function partReturned(item: Item, text: string): Item[] {
  const { start, end } = item.amount
  const isReturned =
    BOUGHT.test(lastClause(text.slice(0, start))) && GIVEN_BACK.test(text.slice(end, item.end))
  return isReturned ? [{ ...item, end }, item] : [item]
}
