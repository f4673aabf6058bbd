/*
 * Checks which differences between copies of a record count, and that transfers are looked at leg
 * by leg.
 */
import { expect, test } from 'vitest'
import { change, record, transfer } from '../store/test-ledger'
import {
  normalizedTransactionFingerprint,
  transactionFingerprint,
  withTransferLegEvents,
} from './fingerprints'

test('two copies of a record have one fingerprint, whatever else they carry', () => {
  const sent = record({ id: 'a', amount: '12.50', version: 1 })
  const stored = {
    ...sent,
    amount: 12.5,
    amount_minor: 1250,
    category_name: '餐饮',
    sync_status: 'synced' as const,
  }
  // The amount as text or number, the category name and the sync status are not compared, but the
  // version is.
  expect(transactionFingerprint(stored)).toBe(transactionFingerprint(sent))
  expect(transactionFingerprint({ ...sent, version: 2 })).not.toBe(transactionFingerprint(sent))

  // The older spelling matches only after normalizing: `NORMAL` becomes `STANDARD` and 12:00
  // becomes 12:00:00.
  const older = { ...sent, business_kind: 'NORMAL' as const, trans_time: '12:00' }
  expect(normalizedTransactionFingerprint(older)).toBe(normalizedTransactionFingerprint(sent))
  expect(transactionFingerprint(older)).not.toBe(transactionFingerprint(sent))
})

test('each leg of a transfer is looked at', () => {
  const event = change('CREATE', transfer())
  const incoming = { ...transfer(), id: 'in' }
  const chains = new Map([
    ['in', { row: incoming, events: [event] }],
    ['plain', { row: record(), events: [change('CREATE', record())] }],
  ])
  // Only the transfer chain adds an event, a copy of its first one carrying that leg's row.
  const events = withTransferLegEvents([event], chains)
  expect(events).toMatchObject([{ payload: { id: 'out' } }, { payload: { id: 'in' } }])
})
