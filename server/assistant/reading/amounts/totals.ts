import { sumExact } from '@/ledger/exact-amounts'
import { tellsOf } from './clauses'
import type { Amount } from './find-amounts'

const TOTAL = /(?:一共|总共|合计|总计|共计|加起来|共)(?:是|要)?(?:花|用|付|消费|支付)?[了费]? ?$/
const SPENT = /[花用]了? ?$/
const OF_THESE = /^[\s,，:：(（]*(?:其中|包括|包含)/

/** The sums of others: 早餐 8，午餐 25，一共 33, or 花了 100，其中买菜 40，水果 60. */
export function findTotals(amounts: Amount[], text: string): Amount[] {
  if (amounts.length < 2) return []
  return amounts.filter((amount, index) => {
    if (OF_THESE.test(text.slice(amount.end))) return true
    const words = text.slice(amounts[index - 1]?.end ?? 0, amount.start)
    // 两张共 98 is what the tickets cost, not everything.
    if (tellsOf(words)) return false
    return TOTAL.test(words) || (SPENT.test(words) && isSumOf(amount, amounts.slice(index + 1)))
  })
}

export const isSumOf = ({ value }: Amount, parts: Amount[]) =>
  sumExact(parts.map((part) => part.value)) === value
