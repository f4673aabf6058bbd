import { sumExact } from '@/ledger/exact-amounts'
import { findAmounts, type Amount } from './amounts'
import { correctsAmount, DEDUCTION, lastClause, tellsOf } from './clauses'
import { dropLookalikes } from './lookalikes'
import { blankOut } from './places'
import { dropPrices, isPriceOnly } from './prices'

export interface Paid {
  /** All that a text names as money. */
  amounts: Amount[]
  /** Those that were paid, or received. */
  paid: Amount[]
  /** The sum of several, which is none of them. */
  total?: Amount
  /** What keeps the amounts from being understood, and the one that it is about. */
  doubt?: 'VAGUE' | 'CHANGE_GIVEN' | 'UNIT_PRICE' | 'IN_ONE_ROW' | 'TOTAL_DIFFERS'
  about?: string
}

/** 原价 100 and 满 100 减 20 were not paid. */
const NOT_PAID =
  /(?:[充满存][^,，。]{0,6}送|油价|原价|标价|吊牌价|市场价|(?<!加)满|[减抵]|省下?|立减|优惠|便宜|抵扣|打折|余额|还剩|剩下?|预算|限额|不是|比[^,，。]{1,8}[多少]|(?<!不)[多少]花|超过?)了?(?:是|为)? ?$/
const VOUCHER = /^ ?的?(?:优惠|抵用|代金|现金|满减|折扣)券/
const DEDUCTED = new RegExp(`${DEDUCTION.source} ?$`)
/** 带了 100 花了 68. */
const HANDED_OVER = /(?:[带拿用]了?|给了) ?$/
const SPENT_OF_IT = /^(?:只|就|才)?[花买]了 ?$/
const GIVEN_BACK = /找[零回来我了给]* ?$/
const TOTAL = /(?:一共|总共|合计|总计|共计|加起来|共)(?:是|要)?(?:花|用|付|消费|支付)?[了费]? ?$/
const SPENT = /[花用]了? ?$/
/** 花了 100，其中买菜 40，水果 60. */
const OF_THESE = /^[\s,，:：(（]*(?:其中|包括|包含)/

/** Tells what was paid from what else a text says of money. The text is in lower case, its days and times blanked out. */
export function findPaid(text: string): Paid {
  const amounts = dropLookalikes(findAmounts(text), text)
  const before = ({ start }: Amount) => text.slice(0, start)
  const refuse = (doubt: Paid['doubt'], about?: string) => ({ amounts, paid: [], doubt, about })

  const vague = amounts.find(({ isVague }) => isVague)
  if (vague) return refuse('VAGUE', text.slice(vague.start, vague.end).trim())
  if (amounts.some((amount) => GIVEN_BACK.test(before(amount)))) return refuse('CHANGE_GIVEN')

  const told = dropAside(amounts, text).filter((amount) => !NOT_PAID.test(before(amount)))
  const costs = dropPrices(told, text)
  if (isPriceOnly(costs, text)) return refuse('UNIT_PRICE')
  if (isOneRow(costs, text)) return refuse('IN_ONE_ROW')

  const own = keepLast(
    costs,
    blankOut(
      text,
      amounts.filter((amount) => !costs.includes(amount)),
    ),
  )
  // 两张共 98 is what the tickets cost, not everything.
  const isTotal = (amount: Amount, index: number) => {
    const words = text.slice(own[index - 1]?.end ?? 0, amount.start)
    return (
      OF_THESE.test(text.slice(amount.end)) ||
      (!tellsOf(words) && (TOTAL.test(words) || (SPENT.test(words) && isSumOf(amount, own.slice(index + 1)))))
    )
  }
  const totals = own.length > 1 ? own.filter(isTotal) : []
  const paid = own.filter((amount) => !totals.includes(amount))
  const total = totals.at(-1)
  if (total && !isSumOf(total, paid)) return refuse('TOTAL_DIFFERS')
  return { amounts, paid, total }
}

const isSumOf = ({ value }: Amount, parts: Amount[]) => sumExact(parts.map((part) => part.value)) === value

/** 用了 20 的优惠券，花了 15: only 15 was paid. A voucher alone was bought. */
const dropAside = (amounts: Amount[], text: string) =>
  amounts.filter(({ start, end }, index) => {
    const [before, next] = [text.slice(0, start), amounts[index + 1]]
    const isSpentInPart = next && HANDED_OVER.test(before) && SPENT_OF_IT.test(text.slice(end, next.start))
    return amounts.length < 2 || !(VOUCHER.test(text.slice(end)) || DEDUCTED.test(before) || isSpentInPart)
  })

/** 打车和买菜分别 15 和 30: which was for what? */
function isOneRow(amounts: Amount[], text: string): boolean {
  const from = text.indexOf('分别')
  const [first, second] = amounts.filter(({ start }) => from >= 0 && start > from)
  const says = (start: number, end: number) => tellsOf(text.slice(start, end).replace(/[和跟与]/g, ''))
  return Boolean(second) && !says(from + 2, first!.start) && !says(first!.end, second!.start)
}

/** 饭钱 264，AA 下来 88: the others paid the rest. 25，不对，28: the first was misspoken. */
const keepLast = (amounts: Amount[], text: string) =>
  amounts.filter((amount, index) => {
    const next = amounts[index + 1]
    return !next || !correctsAmount(lastClause(text.slice(amount.end, next.start)))
  })
