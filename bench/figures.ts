import type { TransactionRow } from '@/ledger/types'
import { createTransaction } from '@/link/records/entries'
import { buildMonthBill, getMonthlySummaries } from '@/link/records/month-views'
import { searchTransactions } from '@/link/records/search'
import { listAllRows } from '@/storage/views'
import { fillStore, sampleRecords } from './ledger'
import { compare, longestTask } from './measure'

const MONTH = '2026-06'

/** The figures of a ledger of ten years, each beside a plain loop over the records that it needs. */
export async function readFigures(count: number, rounds: number) {
  await fillStore(sampleRecords(count, 3650))
  const rows = listAllRows().sort((a, b) => (a.id < b.id ? -1 : 1))
  const rowsOfMonth = rows.filter((row) => row.trans_date.startsWith(MONTH))
  const showPlainly = () => showMonthPlainly(rowsOfMonth)

  const month = await compare(rounds, () => buildMonthBill(MONTH), showPlainly)
  getMonthlySummaries()
  const totals = await compare(rounds, getMonthlySummaries, showPlainly, () =>
    createTransaction({ type: 'EXPENSE', amount: '1', trans_date: `${MONTH}-15`, notes: '豆浆油条' }),
  )

  const longestTaskOfFirstSearch = await longestTask(() => searchTransactions({ keyword: '火' }))
  const words = ['火', '火锅', '咖', '咖啡', '地', '地铁']
  let typed = 0
  const letter = await compare(
    rounds,
    () => searchTransactions({ keyword: words[typed++ % words.length] }),
    () => rows.filter((row) => `${row.notes} ${row.category_name} ${row.account_name}`.includes('火')),
  )
  return { month, totals, longestTaskOfFirstSearch, letter }
}

/** What any way to show a month must do at least: take each record, add it up by day, and put the day in order. */
function showMonthPlainly(rows: TransactionRow[]) {
  const days = new Map<string, { total: number; items: TransactionRow[] }>()
  for (const row of rows) {
    let day = days.get(row.trans_date)
    if (!day) days.set(row.trans_date, (day = { total: 0, items: [] }))
    day.total += row.amount_minor!
    day.items.push({ ...row })
  }
  for (const { items } of days.values()) items.sort((a, b) => (a.trans_time! < b.trans_time! ? 1 : -1))
  return days
}
