import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import { writeJudgedRecord, type Judging } from './judged-record'
import { buildStatementRows } from './statement'

const MAPPING = { date: 0, amount: 1, direction: -1, merchant: 2, reference: -1 }

test.each([1, 256, 600])('a judged of %i rows is one indented text', async (count) => {
  const lines = Array.from({ length: count + 1 }, (_, line) => ['2026-05-01', '-8', `“面馆”\n${line}`])
  const judged: Judging = {
    identity: { userId: 'mum', bookId: 'home', token: '', generation: 0, bookGeneration: 0 },
    source: { name: '五月.csv', sha256: 'abc' },
    scope: { currency: 'CNY', dateToleranceDays: 0, accountId: '' },
    mapping: MAPPING,
    ledger: [],
    rows: finishNow(buildStatementRows({ above: '', rows: lines }, MAPPING)),
    candidates: new Map(),
    transfers: new Map(),
  }
  const text = await finishNow(writeJudgedRecord(judged, new Map([['row-2', 'IGNORE']]), 'def')).text()
  const record = JSON.parse(text)
  expect(text).toBe(JSON.stringify(record, null, 2))
  expect(record.rows.map(({ line }: { line: number }) => line)).toEqual(judged.rows.map(({ line }) => line))
  expect(record.rows[0].decision).toBe('IGNORE')
})
