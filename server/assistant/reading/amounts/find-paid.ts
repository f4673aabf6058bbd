import { tellsOf } from './clauses'
import { findAmounts, type Amount } from './find-amounts'
import { dropLookalikes } from './lookalikes'
import { dropPrices, isPriceOnly, reckonPrices } from './prices'
import { reckon } from './reckon'
import { findTotals, isSumOf } from './totals'
import { dropReplaced, dropUnpaid, isReduced } from './unpaid'

export interface Paid {
  /** All that a text names as money. */
  amounts: Amount[]
  /** Those that were paid, or received. */
  paid: Amount[]
  /** The sum of several, which is none of them. */
  total?: Amount
  /** What keeps the amounts from being understood, and the one that it is about. */
  doubt?: 'VAGUE' | 'CHANGE_GIVEN' | 'UNIT_PRICE' | 'REDUCED' | 'IN_ONE_ROW' | 'TOTAL_DIFFERS'
  about?: string
}

const CHANGE_GIVEN = /找[零回来我了给]* ?$/

/** Tells what was paid from what else a text says of money. The text is in lower case, its days and times blanked out. */
export function findPaid(text: string): Paid {
  const amounts = reckon(dropLookalikes(findAmounts(text), text), text)
  const refuse = (doubt: Paid['doubt'], about?: string) => ({ amounts, paid: [], doubt, about })

  const vague = amounts.find(({ isVague }) => isVague)
  if (vague) return refuse('VAGUE', text.slice(vague.start, vague.end).trim())
  if (amounts.some(({ start }) => CHANGE_GIVEN.test(text.slice(0, start)))) return refuse('CHANGE_GIVEN')

  const costs = reckonPrices(dropPrices(dropUnpaid(amounts, text), text), text)
  if (isReduced(costs, text)) return refuse('REDUCED')
  if (isPriceOnly(costs, text)) return refuse('UNIT_PRICE')
  if (isOneRow(costs, text)) return refuse('IN_ONE_ROW')

  const told = dropReplaced(costs, amounts, text)
  const totals = findTotals(told, text)
  const paid = told.filter((amount) => !totals.includes(amount))
  const total = totals.at(-1)
  if (total && !isSumOf(total, paid)) return refuse('TOTAL_DIFFERS')
  return { amounts, paid, total }
}

/** 打车和买菜分别 15 和 30: which was for what? */
function isOneRow(amounts: Amount[], text: string): boolean {
  const from = text.indexOf('分别')
  const [first, second] = amounts.filter(({ start }) => from >= 0 && start > from)
  const says = (start: number, end: number) => tellsOf(text.slice(start, end).replace(/[和跟与]/g, ''))
  return Boolean(second) && !says(from + 2, first!.start) && !says(first!.end, second!.start)
}
