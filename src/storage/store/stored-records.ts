import { canonicalJson } from '@/ledger/canonical-json'
import { Failure } from '@/ledger/failure'
import type { OutboxEvent } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import { readBookState, type LocalBookState } from '../conflicts/conflict-groups'
import { observedKey } from '../mirror/mirror-row'
import type { StoreName, StoreRecords } from './schema'
import { cursorKey } from '../mirror/server-mirror'
import { LocalStore } from './store'

type StoredRecords = { [Name in StoreName]: StoreRecords[Name][] }

const DATA_STORES: StoreName[] = [
  'transactions',
  'outbox',
  'meta',
  'conflicts',
  'remote_entities',
  'recovery_archive',
  'bootstrap_rows',
  'local_attachments',
  'projection_rows',
]

/** Everything that the device holds for this user. */
export function recoverySnapshot(store: LocalStore): Promise<StoredRecords> {
  return store.trackedTransaction(DATA_STORES, 'readonly', async (transaction) => {
    const read = async (name: StoreName) => [
      name,
      await (name === 'meta' ? transaction.meta.everything() : transaction.all(name)),
    ]
    return Object.fromEntries(await Promise.all(DATA_STORES.map(read)))
  })
}

export const offlineClaimState = (store: LocalStore, bookId: string): Promise<LocalBookState> =>
  store.trackedTransaction(['transactions', 'outbox', 'conflicts', 'meta'], 'readonly', (transaction) =>
    readBookState(transaction, bookId),
  )

/** Names the state of a book: the text differs as soon as a record, a change or a review does. */
export async function recoveryRevision(store: LocalStore, bookId: string): Promise<string> {
  if (!bookId) throw new Failure('恢复计划缺少目标账本')
  return revisionOf(bookId, await offlineClaimState(store, bookId))
}

export function revisionOf(bookId: string, { rows, events, reviews, meta }: LocalBookState): string {
  const seen = meta.filter(({ key }) => key === cursorKey(bookId) || key.startsWith(observedKey(bookId, '')))
  return canonicalJson({ rows, events, reviews, meta: seen })
}

/** What was put aside when conflicts were settled and records restored, of one book or of all. */
export const recoveryArchive = (store: LocalStore, bookId?: string) =>
  store.trackedTransaction(['recovery_archive'], 'readonly', (transaction) =>
    bookId ? transaction.allBy('recovery_archive', 'book_id', bookId) : transaction.all('recovery_archive'),
  )

/** The signed-in user's outbox, read without a session. */
export async function readOutboxEvents(): Promise<(OutboxEvent & { id: string })[]> {
  const store = new LocalStore(storedUserId())
  try {
    const events = await store.trackedTransaction(['outbox'], 'readonly', (transaction) =>
      transaction.all('outbox'),
    )
    return events.map((event) => ({ ...event, id: event.sync_id }))
  } finally {
    await store.close()
  }
}
