import { dayIn, monthAfter, monthOf } from '@/ledger/dates'
import { percentOf } from '@/ledger/exact-amounts'
import type { InsightNote } from '@/protocol/insights'
import { tellAmount } from '../accounting/amounts'
import { monthIn, monthPeriod, type Period } from '../assistant/figures/period'
import { sumUp, type Summary } from '../assistant/figures/summary'
import type { Membership } from '../books/books'
import type { Database } from '../database/database'

/** What is worth a note about a month, or its first days. */
export async function noteFigures(
  database: Database,
  book: Membership,
  days: Period,
  { EXPENSE, INCOME }: Summary,
): Promise<InsightNote[]> {
  const money = (minor: bigint) => tellAmount(minor, book.currency)
  const notes: InsightNote[] = []

  const former = await sumUp(database, book, monthBefore(days))
  if (former.EXPENSE.count) {
    const change = EXPENSE.amount - former.EXPENSE.amount
    const told = change ? `${change > 0n ? '多' : '少'} ${money(change > 0n ? change : -change)}` : '持平'
    const before = monthIn(days) ? '前一个月' : '上月同期'
    notes.push({
      id: 'change',
      kind: 'SPENDING_CHANGE',
      body: `${days.name}支出 ${money(EXPENSE.amount)}，比${before}${told}。`,
      metrics: { metric: 'expense_total', current_minor: Number(EXPENSE.amount) },
    })
  }

  const balance = money(INCOME.amount - EXPENSE.amount)
  notes.push({
    id: 'flow',
    kind: 'CASH_FLOW',
    body: `${days.name}收入 ${money(INCOME.amount)}，支出 ${money(EXPENSE.amount)}，结余 ${balance}。`,
    metrics: { metric: 'cash_flow', current_expense_minor: Number(EXPENSE.amount) },
  })

  const top = EXPENSE.categories.find(({ name }) => name !== '未分类')
  if (top) {
    const share = percentOf(top.amount, EXPENSE.amount)
    notes.push({
      id: 'category',
      kind: 'CATEGORY_SPENDING',
      body: `「${top.name}」花得最多：${top.count} 笔共 ${money(top.amount)}，占支出的 ${share}%。`,
      metrics: { category_name: top.name, current_minor: Number(top.amount) },
    })
  }
  return notes
}

/** The same days of the month before. */
function monthBefore({ first, last }: Period): Period {
  const former = monthPeriod(monthAfter(monthOf(first), -1))
  return { ...former, last: dayIn(monthOf(former.first), Number(last.slice(8))) }
}
