/*
 * Builds a record, a refused change, a conflict group and a server snapshot whose defaults fit
 * together: all speak of the record dinner in the book home. Fields given by a test are laid over
 * the defaults, one level deep.
 */
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { ConflictGroup } from '@/storage/conflicts/conflict-groups'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'

// A dinner that two people have changed, for the tests of this room.

export const dinner = (fields: Partial<TransactionRow> = {}): TransactionRow => ({
  id: 'dinner',
  book_id: 'home',
  type: 'EXPENSE',
  currency: 'CNY',
  amount: '68.00',
  amount_minor: 6800,
  trans_date: '2027-01-01',
  notes: '火锅',
  version: 2,
  ...fields,
})

/**
 * A given payload replaces the whole dinner, so pass dinner with changes to keep the other fields.
 */
export const refused = (fields: { payload?: object } & Partial<Omit<OutboxEvent, 'payload'>>) =>
  ({
    sync_id: 'event',
    action: 'UPDATE',
    entity_type: 'transaction',
    book_id: 'home',
    payload: dinner(),
    client_timestamp: 0,
    retry_count: 0,
    state: 'REJECTED',
    rejection: { sync_id: 'event', code: 'VERSION', message: '已在另一设备上修改' },
    ...fields,
  }) as OutboxEvent

export const groupOf = (events: OutboxEvent[], fields: Partial<ConflictGroup> = {}): ConflictGroup => ({
  key: 'dinner',
  book_id: 'home',
  entity_type: 'transaction',
  entity_id: 'dinner',
  entity_ids: ['dinner'],
  events,
  reviews: [],
  latest_remote: [],
  local_records: [],
  revision: '',
  active_sync_ids: [],
  can_resolve: true,
  ...fields,
})

/**
 * An empty list of transactions leaves missing_ids empty too; a test that needs ids there has to
 * name them.
 */
export const snapshotOf = (
  transactions: TransactionRow[],
  fields: Partial<RecoverySnapshot> = {},
): RecoverySnapshot => ({
  book: { id: 'home', currency: 'CNY' },
  capabilities: { view: true, edit: true, delete: true },
  transactions,
  missing_ids: [],
  accounts: [],
  categories: [],
  latest_seq: 7,
  ...fields,
})
