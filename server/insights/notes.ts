import { dayIn, monthAfter, monthOf } from '@/ledger/dates'
import { percentOf } from '@/ledger/exact-amounts'
import type { InsightNote } from '@/protocol/insights'
import { tellAmount } from '../accounting/amounts'
import { monthIn, monthPeriod, type Period } from '../accounting/period'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { readFigures, type Figures } from './figures'

/** What is worth a note about a month, or its first days. */
export function noteFigures(
  database: Database,
  book: Membership,
  days: Period,
  { expense, income, categories }: Figures,
): InsightNote[] {
  const money = (minor: bigint) => tellAmount(minor, book.currency)
  const notes: InsightNote[] = []

  const former = readFigures(database, book, monthBefore(days))
  if (former?.categories.length) {
    const change = expense - former.expense
    const told = change ? `${change > 0n ? '多' : '少'} ${money(change > 0n ? change : -change)}` : '持平'
    const before = monthIn(days) ? '前一个月' : '上月同期'
    notes.push({
      id: 'change',
      kind: 'SPENDING_CHANGE',
      body: `${days.name}支出 ${money(expense)}，比${before}${told}。`,
      metrics: { metric: 'expense_total', current_minor: Number(expense) },
    })
  }

  const balance = money(income - expense)
  notes.push({
    id: 'flow',
    kind: 'CASH_FLOW',
    body: `${days.name}收入 ${money(income)}，支出 ${money(expense)}，结余 ${balance}。`,
    metrics: { metric: 'cash_flow', current_expense_minor: Number(expense) },
  })

  const top = categories.find(({ category_id }) => category_id)
  const name = top && openJournal(database, book).find('category', top.category_id!)?.row.name
  if (name) {
    const { amount_minor, count } = top
    const share = percentOf(amount_minor, expense)
    notes.push({
      id: 'category',
      kind: 'CATEGORY_SPENDING',
      body: `「${name}」花得最多：${count} 笔共 ${money(amount_minor)}，占支出的 ${share}%。`,
      metrics: { category_name: name, current_minor: Number(amount_minor) },
    })
  }
  return notes
}

/** The same days of the month before. */
function monthBefore({ first, last }: Period): Period {
  const former = monthPeriod(monthAfter(monthOf(first), -1))
  return { ...former, last: dayIn(monthOf(former.first), Number(last.slice(8))) }
}
