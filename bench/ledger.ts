/*
 * Signs up a user, generates records and puts them into the device's store, either as confirmed or
 * as queued for sync. openLedger has to come first, because the generator draws on the cached
 * categories and accounts and on the active book. Writes go through a LocalStore of their own,
 * past the running session, so the session is reset afterwards to read them.
 */
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { CategoryRow, TransactionRow } from '@/ledger/types'
import { getCachedAccounts, getCachedCategories, refreshEntryMetadata } from '@/link/metadata/entry-metadata'
import { registerAccount } from '@/link/login/sign-in'
import { getActiveBookId } from '@/storage/active-book'
import { putIntents } from '@/storage/changes/projection-intents'
import { resetRepositorySession, ensureRepositoryReady } from '@/storage/session'
import { OUTBOX_SEQ } from '@/storage/store/meta-keys'
import { LocalStore } from '@/storage/store/store'
import { storedUserId } from '@/platform/app-storage'

const NOTES = ['豆浆油条', '地铁', '和爸妈吃火锅', '超市', '水电燃气', '给小禾的礼物', '咖啡', '打车回家']

export async function openLedger(phone: string) {
  await registerAccount({ phone, password: 'bench-bench' })
  // sampleRecords reads these caches without waiting, so they have to be filled by now.
  await Promise.all([refreshEntryMetadata('categories'), refreshEntryMetadata('accounts')])
}

/** Records spread evenly over the days before 2027, as the store keeps what the server has confirmed. */
export function sampleRecords(count: number, days: number): TransactionRow[] {
  const categories = getCachedCategories('EXPENSE')
  // Without an account the records simply carry no account id or name.
  const [account] = getCachedAccounts()
  const book_id = getActiveBookId()
  // Months count from zero, so 11 is December. Staying in UTC keeps toISOString from moving the
  // day.
  const lastDay = Date.UTC(2026, 11, 31)
  return Array.from({ length: count }, (_, index) => {
    // Rows come newest first. With 100 records over 50 days, indexes 0 and 1 fall on 31 December,
    // and index 2 on the 30th.
    const day = new Date(lastDay - Math.floor((index * days) / count) * 86_400_000)
    const category = categories[index % categories.length] as CategoryRow
    // 7919 shares no factor with 50,000, so amounts repeat only after 50,000 records. Index 7
    // gives 100 + 5433 = 5533.
    const minor = 100 + ((index * 7919) % 50_000)
    return {
      id: crypto.randomUUID(),
      book_id,
      type: index % 20 ? 'EXPENSE' : 'INCOME',
      currency: 'CNY',
      amount: minor / 100,
      amount_minor: minor,
      trans_date: day.toISOString().slice(0, 10),
      trans_time: `${String(index % 24).padStart(2, '0')}:15:00`,
      category_id: category.id,
      category_name: category.name,
      category_icon: category.icon_key,
      account_id: account?.id,
      account_name: account?.name,
      notes: NOTES[index % NOTES.length],
      version: 1,
      created_at: day.toISOString(),
      sync_status: 'synced',
    } satisfies TransactionRow
  })
}

/** Puts records straight into the store, and makes the session read them. */
export async function fillStore(rows: TransactionRow[]) {
  const store = new LocalStore(storedUserId())
  // Batches keep single transactions bounded: 12,000 rows go in as 5000, 5000 and 2000. No rows
  // means no transaction.
  for (let start = 0; start < rows.length; start += 5000) {
    await store.transaction(['transactions'], 'readwrite', (transaction) => {
      for (const row of rows.slice(start, start + 5000)) transaction.put('transactions', row)
    })
  }
  await store.close()
  await readAnew()
}

/** Queues new records as the keypad would, all in one transaction. */
export async function queueRecords(rows: TransactionRow[]) {
  const store = new LocalStore(storedUserId())
  // Row, outbox event and projection intents belong together, so one transaction holds all of them
  // for every record.
  await store.trackedTransaction(['transactions', 'outbox', 'meta'], 'readwrite', (transaction) => {
    for (const event of newEvents(rows)) {
      transaction.put('transactions', event.payload)
      transaction.put('outbox', event)
      putIntents(transaction, event, new Map([[event.payload.id, event.payload]]))
    }
    // Equals the highest local_seq from newEvents. It is set rather than raised, so it takes no
    // account of events queued before.
    transaction.meta.set(OUTBOX_SEQ, rows.length)
  })
  await store.close()
  await readAnew()
}

export async function readAnew() {
  resetRepositorySession()
  await ensureRepositoryReady()
}

/**
 * Payload and intent differ: the payload is marked pending, while the intent is the row as given.
 * Numbering starts at 1 in each call, in the order of the rows.
 */
export const newEvents = (rows: TransactionRow[]): OutboxEvent<'transaction'>[] =>
  rows.map((row, index) => ({
    sync_id: crypto.randomUUID(),
    action: 'CREATE',
    entity_type: 'transaction',
    book_id: row.book_id,
    payload: { ...row, sync_status: 'pending' },
    intent: row,
    client_timestamp: Date.now(),
    retry_count: 0,
    local_seq: index + 1,
    state: 'PENDING',
  }))
