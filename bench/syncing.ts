import { formatLocalDate } from '@/ledger/calendar'
import { loginByPassword } from '@/link/login/sign-in'
import { syncNow } from '@/link/sync/sync-engine'
import { chunksOf } from '@/storage/store/chunks'
import { countSendableEvents } from '@/storage/outbox'
import { ensureSession } from '@/storage/session'
import { openBareDatabase, writeBare } from './bare'
import { newEvents, queueRecords, sampleRecords } from './ledger'
import { longestTask, time } from './measure'

/** Pushes waiting records to the server. */
export async function pushRecords(count: number) {
  await queueRecords(sampleRecords(count, 365))
  return syncUntil(() => !countSendableEvents())
}

/** Records of today, which the server has as well: a new one will stand above them. */
export async function recordToday(count: number) {
  const today = { trans_date: formatLocalDate(), trans_time: '00:00:00' }
  await queueRecords(sampleRecords(count, 1).map((row) => ({ ...row, ...today })))
  await syncUntil(() => !countSendableEvents())
}

/** Fetches a user's records on a device that holds none of them. */
export async function fetchRecords(phone: string, count: number) {
  await loginByPassword(phone, 'bench-bench')
  return syncUntil(() => ensureSession().rows.size === count)
}

/**
 * Only writes what a push writes: each event is claimed and then removed, each record is marked as booked and then put as
 * the server tells it.
 */
export async function writeLikePushes(count: number) {
  const events = newEvents(sampleRecords(count, 365))
  const database = await openBareDatabase()
  const write = (
    some: typeof events,
    change: (event: (typeof events)[number], ...stores: IDBObjectStore[]) => void,
  ) =>
    writeBare(database, ['outbox', 'transactions', 'meta'], (...stores) => {
      for (const event of some) change(event, ...stores)
    })

  await write(events, (event, outbox, transactions, meta) => {
    outbox!.put(event)
    transactions!.put(event.payload)
    meta!.put({ key: `intent:${event.payload.id}`, value: event.payload })
  })
  return time(async () => {
    for (const some of chunksOf(events, 500)) {
      await write(some, (event, outbox) => outbox!.put(event))
      await write(some, (event, outbox, transactions, meta) => {
        outbox!.delete(event.sync_id)
        transactions!.put(event.payload)
        meta!.put({ key: `intent:${event.payload.id}`, value: event.payload })
      })
      await write(some, (event, _, transactions, meta) => {
        transactions!.put(event.payload)
        meta!.put({ key: `observed:${event.payload.id}`, value: 1 })
      })
    }
  })
}

async function syncUntil(isDone: () => boolean) {
  let ms = 0
  const task = await longestTask(async () => {
    ms = await time(async () => {
      while (!isDone()) await syncNow()
    })
  })
  return { ms, longestTask: task }
}
