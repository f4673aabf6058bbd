import { expect, test } from 'vitest'
import { sha256 } from '@/base/sha256'
import type { TransactionRow } from '@/ledger/types'
import { digestLedger } from './ledger-digest'

const record = (id: number, change: Partial<TransactionRow> = {}): TransactionRow => ({
  notes: null,
  id: `id-${String(id).padStart(4, '0')}`,
  book_id: 'home',
  type: 'EXPENSE',
  amount: 12.5,
  trans_date: '2026-05-01',
  sync_status: 'pending',
  ...change,
})

test('a ledger is digested as one list in the order of its ids, with what matters of each record', async () => {
  const text =
    '[{"id":"id-0001","book_id":"home","amount":12.5,"trans_date":"2026-05-01","type":"EXPENSE","notes":null},' +
    '{"id":"id-0002","book_id":"home","amount":12.5,"trans_date":"2026-05-01","type":"EXPENSE","notes":"面馆","version":3}]'
  const expected = await sha256(new TextEncoder().encode(text))
  expect(await digestLedger([record(2, { version: 3, notes: '面馆' }), record(1)])).toBe(expected)
  expect(await digestLedger([])).toBe(await sha256(new TextEncoder().encode('[]')))
})

test('the order in which the records lie in memory changes nothing, however many there are', async () => {
  const ledger = Array.from({ length: 1500 }, (_, index) => record(index))
  const shuffled = ledger.map((_, index) => ledger[(index * 7) % 1500]!)
  expect(await digestLedger(shuffled)).toBe(await digestLedger(ledger))
  expect(await digestLedger(ledger.slice(1))).not.toBe(await digestLedger(ledger))
})

test('a record that has only been sent meanwhile is the same', async () => {
  const sent = record(1, { amount: '12.50', sync_status: 'synced', creator_name: '妈妈' })
  expect(await digestLedger([sent])).toBe(await digestLedger([record(1)]))
})
