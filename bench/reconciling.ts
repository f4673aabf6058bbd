/*
 * Makes a bank statement out of the ledger's own records and times finding their candidates,
 * beside a loop that passes over both lists once. It then sets up the judging state around the
 * same table and takes the longest task of parsing, listing and saving.
 */
import { effectScope, nextTick, shallowRef } from 'vue'
import { findLedgerCandidates, type MatchScope } from '@/books/reconciliation/candidates'
import {
  buildStatementRows,
  parseStatementCsv,
  type ColumnMapping,
  type StatementRow,
} from '@/books/reconciliation/statement'
import { useJudging } from '@/books/reconciliation/use-judging'
import type { Statement } from '@/books/reconciliation/use-statement'
import { finishInSlices } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { ensureRepositoryReady } from '@/storage/session'
import { readRecordsOf } from '@/storage/views'
import { compare, longestTask } from './measure'

/**
 * Positions follow the header that statementOf writes; -1 stands for the columns it lacks.
 */
const COLUMNS: ColumnMapping = { date: 0, amount: 1, direction: -1, merchant: 2, reference: -1 }
const SCOPE: MatchScope = { currency: 'CNY', dateToleranceDays: 7, accountId: '' }

/** A bank's statement against the ledger of the device, beside a plain loop that looks at each row of both once. */
export async function matchStatement(lines: number, rounds: number) {
  await ensureRepositoryReady()
  const ledger = readRecordsOf()
  // Lines are copies of records, so each has a counterpart in the ledger. A ledger with fewer
  // records gives a shorter statement.
  const text = statementOf(ledger.slice(0, lines))
  const table = await finishInSlices(parseStatementCsv(text))
  const rows = await finishInSlices(buildStatementRows(table, COLUMNS))
  const result = await compare(
    rounds,
    () => finishInSlices(findLedgerCandidates(rows, ledger, SCOPE)),
    () => lookOnce(rows, ledger),
  )

  const statement = shallowRef<Statement>({ source: { name: '账单.csv', sha256: '' }, table })
  const { scope, columns, list, save } = effectScope().run(() => useJudging(statement))!
  // Both objects are filled in place, since replacing them would not reach the judging state that
  // holds them.
  Object.assign(scope, SCOPE)
  Object.assign(columns, COLUMNS)
  // Lets watchers set off by these assignments run before anything is listed.
  await nextTick()
  const listAndSave = async () => {
    // The result is dropped: list works from the table already in statement, and this parse is
    // here for its share of the load.
    await finishInSlices(parseStatementCsv(text))
    await list()
    await save()
  }
  return { ...result, longestTask: await longestTask(listAndSave) }
}

function statementOf(records: TransactionRow[]) {
  // A record of 12.5 becomes "2026-12-31,-12.5,咖啡". Nothing is quoted, so notes must hold no comma
  // or line break.
  const lines = records.map(({ trans_date, amount, notes }) => `${trans_date},-${amount},${notes}`)
  return ['日期,金额,商户', ...lines].join('\n')
}

function lookOnce(rows: StatementRow[], ledger: TransactionRow[]) {
  const days = new Map<string, number>()
  for (const { date, amount } of rows) days.set(date, (days.get(date) ?? 0) + Number(amount))
  for (const { trans_date, amount_minor } of ledger) {
    // Minor units become whole ones to match the statement: 1250 counts as 12.5.
    days.set(trans_date, (days.get(trans_date) ?? 0) - amount_minor! / 100)
  }
  return days
}
