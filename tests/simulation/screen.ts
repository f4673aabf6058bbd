import { isDeepStrictEqual } from 'node:util'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { Entry, Label, Money } from './book'
import { inMinor } from './ideas'
import type { Application } from './load-page'

// What the application shows, and what the server holds, in the words of the model.

/** The records of a transfer are one thing. */
export const thingOf = (row: TransactionRow) => row.batch_id || row.id

export function readEntries(rows: TransactionRow[]): Map<string, Entry> {
  const entries = new Map<string, Entry>()
  for (const row of rows) {
    const thing = thingOf(row)
    const entry: Entry = {
      type: row.type,
      amount: row.amount_minor!,
      day: row.trans_date,
      time: row.trans_time ?? '',
      notes: row.notes ?? '',
      tag: row.tag ?? '',
      category: row.category_id ?? '',
      pictures: row.images ?? '',
      account: row.account_id!,
      version: row.version!,
    }
    entries.set(thing, row.type === 'TRANSFER' ? withOtherLeg(entry, row, entries.get(thing)) : entry)
  }
  return entries
}

function withOtherLeg(entry: Entry, { business_kind, account_id }: TransactionRow, other?: Entry): Entry {
  const isIncoming = business_kind!.endsWith('_IN')
  const account = isIncoming ? other?.account : account_id!
  const to = isIncoming ? account_id! : other?.to
  const whole = { ...entry, account: account ?? 'nowhere', to: to ?? 'nowhere' }
  if (other && !isDeepStrictEqual({ ...other, account: whole.account, to: whole.to }, whole)) {
    throw new Error(`The two records of a transfer differ: ${JSON.stringify([other, whole])}`)
  }
  return whole
}

export function readLabels(categories: CategoryRow[], accounts: AccountRow[]): Map<string, Label> {
  const labels = new Map<string, Label>()
  for (const { id, name, sort_order = 0 } of categories) {
    labels.set(id, { kind: 'category', name, order: sort_order })
  }
  for (const { id, name, sort_order = 0 } of accounts) {
    labels.set(id, { kind: 'account', name, order: sort_order })
  }
  return labels
}

const statusOf = (planned: number, added: number, spent: number) => ({
  planned: inMinor(planned),
  added: inMinor(added),
  spent: inMinor(spent),
})

/** That of everything stands under no category. */
export function budgetsIn(summary: BudgetSummary) {
  const { overall_budget, overall_adjusted, overall_spent, categories } = summary
  return new Map([
    ['', statusOf(overall_budget, overall_adjusted, overall_spent)],
    ...categories.map(
      ({ category_id, budget_amount, adjusted_amount, spent }) =>
        [category_id, statusOf(budget_amount, adjusted_amount, spent)] as const,
    ),
  ])
}

export const entriesOn = (app: Application) => readEntries(app.listBookRows())

export const labelsOn = (app: Application) => readLabels(app.getCachedCategories(), app.getCachedAccounts())

/** The money on each account, when the page can tell. */
export function moneyOn(app: Application): Map<string, Money> | undefined {
  const accounts = app.getFinancialProjection().value?.accounts
  return (
    accounts &&
    new Map(
      accounts.map(({ id, current_balance_minor, initial_balance_minor = 0 }) => [
        id,
        { balance: Number(current_balance_minor), opening: Number(initial_balance_minor) },
      ]),
    )
  )
}

/** A book that somebody has just joined may still be on its way. */
export const hasLists = (app: Application) =>
  app.getCachedAccounts().length > 0 && app.getCachedCategories('EXPENSE').length > 0
