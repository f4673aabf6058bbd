import { loginByPassword } from '@/link/sign-in'
import { syncNow } from '@/link/sync-engine'
import { getActiveBookId } from '@/storage/active-book'
import { listOutbox } from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { queueRecords, sampleRecords } from './ledger'
import { longestTask, time } from './measure'

/** Pushes waiting records to the server; the result is how long it took. */
export async function pushRecords(count: number) {
  await queueRecords(await sampleRecords(count, 365))
  return time(async () => {
    while (listOutbox().length) await syncNow()
  })
}

/** Fetches a user's records on a device that holds none of them. */
export async function fetchRecords(phone: string, count: number) {
  let took = 0
  await loginByPassword(phone, 'bench-bench')
  const task = await longestTask(async () => {
    took = await time(async () => {
      while (listBookRows(getActiveBookId()).length < count) await syncNow()
    })
  })
  return { took, longestTask: task }
}
