import { Failure } from '@/base/failure'
import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import type { SessionIdentity } from '@/storage/identity'
import type { LedgerCandidate, MatchScope } from './candidates'
import type { ColumnMapping, StatementRow } from './statement'

/** A statement beside the ledger, as both were when the candidates were listed. */
export interface Judging {
  identity: SessionIdentity
  source: { name: string; sha256: string }
  scope: MatchScope
  mapping: ColumnMapping
  /** The book's records, as they lay in memory. */
  ledger: TransactionRow[]
  rows: StatementRow[]
  /** By row. Rows that could not be read have none. */
  candidates: Map<string, LedgerCandidate[]>
  /** The transfers that a bank may call a payment. They are offered for no row, but it is not missing. */
  transfers: Map<string, LedgerCandidate[]>
}

/** What a person has found out about a row. Otherwise they name the record that it is. */
export const NO_MATCH = 'NO_MATCH'
export const IGNORE = 'IGNORE'

export type Decision = [row: string, decision: string]

export const namesRecord = (decision: string) => decision !== NO_MATCH && decision !== IGNORE

interface ReconciliationRecord {
  version: 'manual-reconciliation-v1'
  createdAt: string
  identity: { userId: string; bookId: string }
  source: { name: string; sha256: string }
  currency: string
  dateToleranceDays: number
  accountId: string
  mapping: ColumnMapping
  ledgerSha256: string
  ledgerWrites: 0
  rows: (StatementRow & { decision: string; candidateIds: string[] })[]
}

const PIECE = 256

/** The file that says what became of every row. A long one would hold up the page if it were written in one go. */
export function* writeJudgedRecord(
  judged: Judging,
  decisions: ReadonlyMap<string, string>,
  ledgerSha256: string,
): SlicedWork<Blob> {
  const matched = [...decisions.values()].filter(namesRecord)
  if (new Set(matched).size < matched.length) throw new Failure('同一流水不能重复匹配')
  const { identity, source, scope, mapping } = judged
  const record: ReconciliationRecord = {
    version: 'manual-reconciliation-v1',
    createdAt: new Date().toISOString(),
    identity: { userId: identity.userId, bookId: identity.bookId },
    source,
    currency: scope.currency,
    dateToleranceDays: scope.dateToleranceDays,
    accountId: scope.accountId,
    mapping,
    ledgerSha256,
    ledgerWrites: 0,
    rows: [],
  }

  const encoder = new TextEncoder()
  const pieces: BlobPart[] = [JSON.stringify(record, null, 2).slice(0, -']\n}'.length)]
  for (let start = 0; start < judged.rows.length; start += PIECE) {
    const rows = judged.rows.slice(start, start + PIECE).map((row) => ({
      ...row,
      decision: row.rejected ? 'REJECTED' : (decisions.get(row.id) ?? 'REVIEW_REQUIRED'),
      candidateIds: (judged.candidates.get(row.id) ?? []).map(({ id }) => id),
    }))
    pieces.push(encoder.encode((start ? ',' : '') + indentedRows(rows)))
    yield
  }
  return new Blob([...pieces, '\n  ]\n}'], { type: 'application/json' })
}

/** As they stand in the whole record, without the brackets around them. */
const indentedRows = (rows: ReconciliationRecord['rows']) =>
  JSON.stringify({ rows }, null, 2).slice('{\n  "rows": ['.length, -'\n  ]\n}'.length)
