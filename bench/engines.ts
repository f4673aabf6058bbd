/*
 * Builds the projection and budget engines from one synthetic checkpoint, then times how long both
 * take to answer for a single added record. Building is left out of the figure, which is the
 * median over the added records.
 */
import { buildBudgetEngineAsync } from '@/ledger/budgets/budget-engine'
import type { FinancialCheckpoint, ProjectionIntent } from '@/ledger/checkpoint'
import { buildProjectionEngineAsync } from '@/ledger/projection/financial-projection'
import type { TransactionRow } from '@/ledger/types'
import { getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import { getActiveBookId } from '@/storage/active-book'
import { sampleRecords } from './ledger'
import { median, time } from './measure'

/** What one more record costs until balances and budgets hold it, in a book of so many records. */
export async function addToBook(count: number, rounds: number) {
  const checkpoint = checkpointOf(sampleRecords(count, 3650))
  const project = await buildProjectionEngineAsync(checkpoint)
  const sumUpBudgets = await buildBudgetEngineAsync(checkpoint)
  // One new record per round, spread over the last 30 days of the sample period.
  const added = sampleRecords(rounds, 30)
  const times: number[] = []
  for (const row of added) {
    const intents: ProjectionIntent[] = [{ kind: 'transaction', id: row.id, row }]
    // The intents hold just the record of this round, not those of the rounds before.
    const inputs = { intents, events: [], requiredSeq: 0 }
    times.push(
      await time(() => {
        // Nothing is returned to time, so it measures what the two calls do before they return.
        project(inputs)
        sumUpBudgets(inputs, 'MONTH', 2026, 12)
      }),
    )
  }
  return median(times)
}

/**
 * Turns sample rows into confirmed checkpoint rows. Each takes its minor amount from its account,
 * so 1250 becomes an effect of -1250 there. Accounts start at zero and there are no budgets, which
 * leaves the rows as the source of all balances.
 */
function checkpointOf(rows: TransactionRow[]): FinancialCheckpoint {
  return {
    book_id: getActiveBookId(),
    snapshot_id: 'bench',
    seq: 1,
    currency: 'CNY',
    total: rows.length,
    saved_at: 0,
    accounts: getCachedAccounts().map((account) => ({ ...account, initial_balance_minor: 0 })),
    rows: rows.map((row) => ({
      ...row,
      currency: 'CNY',
      amount_minor: row.amount_minor!,
      is_initial: 0,
      posting_effects: { [row.account_id!]: -row.amount_minor! },
    })),
    budget_schema: 1,
    budget_config: { version: 1, categories: getCachedCategories(), budgets: [], adjustments: [] },
  }
}
