/*
 * Checks how a record made from a schedule is tied to its receipt, first by the key alone and then
 * for a whole batch. One valid scheduled record is the base, and the cases alter it or its
 * receipts. The messages tell a receipt without a record apart from one that is lacking, claimed
 * twice or at odds with its record.
 */
import { expect, test } from 'vitest'
import { sourceTransactionId } from '@/ledger/record-sources'
import type { TransactionRow } from '@/ledger/types'
import { record } from '../store/test-ledger'
import { sourceReceiptKey, verifySourceReceipts } from './sources'

const ref = `schedule:${'0a'.repeat(32)}`
const planned = record({
  id: await sourceTransactionId('book', { type: 'SCHEDULED', ref }),
  source_type: 'SCHEDULED',
  source_ref: ref,
})
const receipt = (value: TransactionRow, key = sourceReceiptKey(value)!) => ({ key, value })
const verify = (rows: TransactionRow[], receipts: ReturnType<typeof receipt>[]) =>
  verifySourceReceipts(
    rows.map((payload) => ({ action: 'CREATE', payload })),
    receipts,
  )

test('only what a plan or a notice has made has a receipt', () => {
  expect(sourceReceiptKey(planned)).toBe(`source:book:SCHEDULED:${ref}`)
  for (const source_type of [undefined, '', 'MANUAL']) {
    expect(sourceReceiptKey({ ...planned, source_type, source_ref: null })).toBeUndefined()
    expect(() => sourceReceiptKey({ ...planned, source_type })).toThrow('手工账目带有未知来源凭据')
  }
  // Plain objects inherit toString, so that type is refused because the lookup asks for own
  // properties; indexing alone would find a function.
  for (const wrong of [{ source_type: 'SYNC' }, { source_type: 'toString' }, { source_ref: 'schedule:5' }]) {
    expect(() => sourceReceiptKey({ ...planned, ...wrong })).toThrow('自动来源类型或去重编号无效')
  }
})

test('each automatic record has its own receipt, whatever has become of the record since', async () => {
  await verify([planned, record()], [receipt({ ...planned, version: 3, notes: '涨价了' })])
  await expect(verify([record()], [receipt(planned)])).rejects.toThrow('自动来源凭据包含无关记录')
  const other = { ...planned, id: 'other' }
  // In order: no receipt, one receipt claimed twice, a receipt with another id, and a pair that
  // agrees but whose id does not follow from its source.
  const cases: Parameters<typeof verify>[] = [
    [[planned], []],
    [[planned, planned], [receipt(planned)]],
    [[planned], [receipt(other)]],
    [[other], [receipt(other)]],
  ]
  for (const [rows, receipts] of cases) {
    await expect(verify(rows, receipts)).rejects.toThrow('自动来源去重凭据缺失、重复或与原请求不一致')
  }
})
