import { formatLocalMonth } from '@/ledger/calendar'
import { monthOf } from '@/ledger/dates'
import { syncNow } from '@/link/sync/sync-engine'
import { storedUserId } from '@/platform/app-storage'
import { LocalStore } from '@/storage/store/store'
import { fillStore, readAnew, sampleRecords } from './ledger'
import { compare, longestTask } from './measure'

const PAGE = 1000

/** Opening a large ledger, beside a bare read of the same rows. */
export async function openRecords(count: number, rounds: number) {
  await fillStore(sampleRecords(count, 3650))
  const store = new LocalStore(storedUserId())
  const database = await store.open()
  const result = await compare(rounds, readAnew, () => readBare(database))
  const task = await longestTask(readAnew)
  await store.close()
  return { ...result, longestTask: task }
}

/** Records of the current month, for the home page. */
export async function fillThisMonth(count: number) {
  // The first sync of a device removes what the server lacks.
  await syncNow()
  const month = formatLocalMonth()
  const rows = sampleRecords(count, 28)
  await fillStore(rows.map((row) => ({ ...row, trans_date: `${month}-${row.trans_date.slice(8)}` })))
}

/** The newest of so many records stand in the current month, and fill it. */
export async function fillTenYears(count: number) {
  await syncNow()
  const month = formatLocalMonth()
  const rows = sampleRecords(count, 3650)
  const newest = monthOf(rows[0]!.trans_date)
  await fillStore(rows.map((row) => ({ ...row, trans_date: row.trans_date.replace(newest, month) })))
}

async function readBare(database: IDBDatabase) {
  const rows = database.transaction('transactions').objectStore('transactions')
  for (let range: IDBKeyRange | null = null; ;) {
    const page = await new Promise<any[]>((resolve, reject) => {
      const request = rows.getAll(range, PAGE)
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
    })
    if (page.length < PAGE) return
    const last = page.at(-1)
    range = IDBKeyRange.lowerBound([last.book_id, last.id], true)
  }
}
