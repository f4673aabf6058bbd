/*
 * Builds small packages in memory for the workspace tests: rows that count as synced, the two legs
 * of one transfer, and a package around whatever rows a test hands over. The book's lists sit in
 * meta, and its name and currency in a sidecar as JSON text.
 */
import type { TransactionRow } from '@/ledger/types'
import { record } from '@/storage/store/test-ledger'
import type { PackageData, RecoveryPackage } from '../package/recovery-package'

// A package with one book, as the recovery screen has read it.

const lists = {
  category: [{ id: 'food', name: '餐饮', type: 'EXPENSE', icon_key: 'utensils' }],
  account: [
    { id: 'cash', name: '现金' },
    { id: 'bank', name: '银行' },
  ],
}

/**
 * The given fields are spread last, so a test can also take a value away by passing undefined.
 */
export const synced = (fields: Partial<TransactionRow>): TransactionRow => ({
  ...record(),
  amount: 12.5,
  amount_minor: 1250,
  version: 1,
  sync_status: 'synced',
  account_id: 'cash',
  ...fields,
})

const leg = (id: string, business_kind: 'TRANSFER_OUT' | 'TRANSFER_IN') =>
  synced({
    id,
    type: 'TRANSFER',
    business_kind,
    batch_id: 'batch',
    account_id: business_kind === 'TRANSFER_OUT' ? 'bank' : 'cash',
    notes: '存钱',
  })

export const legs = [leg('out', 'TRANSFER_OUT'), leg('in', 'TRANSFER_IN')]

/**
 * A list given in data replaces the empty one here as a whole.
 */
export const opened = (transactions: TransactionRow[], data: Partial<PackageData> = {}) =>
  ({
    user_key: 'lin',
    integrity: { algorithm: 'SHA-256', digest: 'package' },
    sidecars: [
      {
        key: 'cq_cached_books:u:lin',
        value: JSON.stringify([{ id: 'book', name: '我们的小家', currency: 'CNY' }]),
      },
    ],
    data: {
      transactions,
      outbox_events: [],
      conflicts: [],
      recovery_archive: [],
      local_attachments: [],
      meta: Object.entries(lists).map(([kind, rows]) => ({ key: `entry:book:${kind}`, value: { rows } })),
      ...data,
    },
  }) as unknown as RecoveryPackage
