/*
 * Builds ledgers, records, changes and images for the storage tests, and reads a ledger back in a
 * form that is easy to compare. One counter, `made`, numbers users, rows and changes alike, so
 * default names do not repeat within a run of this module. The builders spread the caller's fields
 * last, so a test states only what matters to it.
 */
import { vi } from 'vitest'
import type { OutboxAction, OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { DeltaChange } from '@/protocol/feed'
import type { LocalAttachment } from './schema'
import { snapshot } from './snapshot'
import { LocalStore } from './store'

// A ledger of its own for each test.

let made = 0

export const BOOK = 'book'

/**
 * A new user id means a new database name, which keeps the tests' data apart.
 */
export const openLedger = () => new LocalStore(`user-${++made}`)

export function record(fields: Partial<TransactionPayload> = {}): TransactionPayload {
  return {
    id: `row-${++made}`,
    book_id: BOOK,
    type: 'EXPENSE',
    currency: 'CNY',
    amount: '12.50',
    trans_date: '2024-05-01',
    trans_time: '12:00:00',
    notes: '午饭',
    ...fields,
  }
}

/**
 * The defaults fit together: this side is 'out', the other is 'in', and `related_ids` names both.
 * A test that changes one of these ids has to change the others with it.
 */
export function transfer(fields: Partial<TransactionPayload> = {}): TransactionPayload {
  return record({
    id: 'out',
    type: 'TRANSFER',
    business_kind: 'TRANSFER_OUT',
    batch_id: 'batch',
    account_id: 'bank',
    related_ids: ['out', 'in'],
    transfer: { id: 'in', account_id: 'cash', account_name: '现金' },
    ...fields,
  })
}

export function change<Entity extends OutboxEntity = 'transaction'>(
  action: OutboxAction,
  payload: object,
  entity = 'transaction' as Entity,
  fields: Partial<OutboxEvent> = {},
) {
  // `sync_id` raises the counter before `client_timestamp` reads it, so both carry the same
  // number: after 4 come `sync-5` and timestamp 5. Later changes thus have later timestamps.
  return {
    sync_id: `sync-${++made}`,
    action,
    entity_type: entity,
    book_id: BOOK,
    payload: { book_id: BOOK, ...payload },
    client_timestamp: made,
    retry_count: 0,
    state: 'PENDING',
    ...fields,
  } as OutboxEvent<Entity>
}

/**
 * The blob is a bare object with a size and no bytes, so 3 stands for 3145728 bytes without using
 * that memory. It cannot be read like a real one.
 */
export const image = (digest: string, mebibytes = 0): LocalAttachment => ({
  book_id: BOOK,
  digest,
  blob: { size: mebibytes * 1024 * 1024 } as Blob,
  filename: '小票.jpg',
  status: 'PENDING',
  created_at: 1,
})

/** A change of a record as the server's feed tells it. */
export function fed(
  seq: number,
  row: Partial<TransactionRow> & { id: string },
  fields: Partial<DeltaChange> = {},
): DeltaChange {
  // Here the amount is the number 12.5, with 1250 beside it, while `record` by default has the
  // text '12.50'.
  const payload = { ...record({ amount: 12.5, amount_minor: 1250 }), ...row }
  return { seq, entity_type: 'transaction', entity_id: row.id, action: 'UPDATE', payload, ...fields }
}

/** Everything the ledger holds, with `meta` by its keys. */
export async function contents(store: LocalStore) {
  const { rows, outbox, meta, metaToken } = await snapshot(store)
  return { rows, outbox, meta: Object.fromEntries(meta.map(({ key, value }) => [key, value])), metaToken }
}

/** A browser that tells nobody how a transaction ends. The result mends it. */
export function forgetTransactions(): () => void {
  const { transaction } = IDBDatabase.prototype
  const spy = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (
    this: IDBDatabase,
    ...how
  ) {
    // The real method needs the database as `this`, hence `apply` and a `function` instead of an
    // arrow.
    const begun = transaction.apply(this, how)
    // Own properties with an empty setter hide those of the prototype, so a handler assigned later
    // is dropped. The transaction itself runs and ends as usual.
    for (const handler of ['oncomplete', 'onabort']) Object.defineProperty(begun, handler, { set() {} })
    return begun
  })
  return () => spy.mockRestore()
}
