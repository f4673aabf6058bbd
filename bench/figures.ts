import { createTransaction } from '@/link/entries'
import { buildMonthBill, getMonthlySummaries } from '@/link/month-views'
import { searchTransactions } from '@/link/search'
import { getActiveBookId } from '@/storage/active-book'
import { listAllRows } from '@/storage/views'
import { fillStore, sampleRecords } from './ledger'
import { compare, longestTask, median, time } from './measure'

const MONTH = '2026-06'

/** The figures of a ledger of ten years, each beside a plain loop over the records that it needs. */
export async function readFigures(count: number, rounds: number) {
  await fillStore(await sampleRecords(count, 3650))
  const rows = listAllRows()
  const monthRows = rows.filter((row) => row.trans_date.startsWith(MONTH))

  const month = await compare(
    rounds,
    () => buildMonthBill(MONTH),
    () => sumPlainly(monthRows),
  )

  const first = await longestTask(() => searchTransactions({ keyword: '火' }))
  const words = ['火', '火锅', '咖', '咖啡', '地', '地铁']
  let next = 0
  const letter = await compare(
    rounds,
    () => searchTransactions({ keyword: words[next++ % words.length] }),
    () => rows.filter((row) => `${row.notes} ${row.category_name} ${row.account_name}`.includes('火')),
  )
  return { month, letter, longestTaskOfFirstSearch: first, oneMoreRecord: await costOfOneMoreRecord(rounds) }
}

/** The cost of one more record in a ledger of another size. */
export async function costAmong(count: number, rounds: number) {
  await fillStore(await sampleRecords(count, 3650))
  return costOfOneMoreRecord(rounds)
}

/** From one more record to the new totals of every month. */
async function costOfOneMoreRecord(rounds: number) {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    await createTransaction({
      type: 'EXPENSE',
      amount: '1',
      trans_date: `${MONTH}-15`,
      notes: getActiveBookId(),
    })
    times.push(await time(getMonthlySummaries))
  }
  return median(times)
}

/** What any way to show a month must do at least: take each record, and add it up by day. */
function sumPlainly(rows: { trans_date: string; amount_minor?: number }[]) {
  const days = new Map<string, { total: number; items: object[] }>()
  for (const row of rows) {
    const day = days.get(row.trans_date) ?? { total: 0, items: [] }
    day.total += row.amount_minor ?? 0
    day.items.push({ ...row })
    days.set(row.trans_date, day)
  }
  return days
}
