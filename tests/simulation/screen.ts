import { isDeepStrictEqual } from 'node:util'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { Application } from './load-page'
import type { Entry, Label, Money } from './model'

// What the application shows, in the words of the model.

export const thingOf = (row: TransactionRow) => row.batch_id || row.id

export function readEntries(rows: TransactionRow[]): Map<string, Entry> {
  const entries = new Map<string, Entry>()
  for (const row of rows) {
    const thing = thingOf(row)
    const entry: Entry = {
      type: row.type,
      amount: row.amount_minor!,
      day: row.trans_date,
      notes: row.notes ?? '',
      account: row.account_id!,
    }
    if (row.type === 'TRANSFER') joinLegs(entry, row, entries.get(thing))
    entries.set(thing, entry)
  }
  return entries
}

/** Adds what the other record of a transfer says. */
function joinLegs(entry: Entry, row: TransactionRow, other?: Entry) {
  const isIncoming = row.business_kind === 'TRANSFER_IN'
  entry.to = isIncoming ? row.account_id! : (other?.to ?? '?')
  entry.account = isIncoming ? (other?.account ?? '?') : row.account_id!
  if (other && !isDeepStrictEqual({ ...other, account: '', to: '' }, { ...entry, account: '', to: '' })) {
    throw new Error(`The two records of transfer ${row.batch_id} differ: ${JSON.stringify([other, entry])}`)
  }
}

export const entriesOn = (app: Application) => readEntries(app.listBookRows())

export const readLabels = (kind: Label['kind'], rows: (CategoryRow | AccountRow)[]): [string, Label][] =>
  rows.map(({ id, name, sort_order = 0 }) => [id, { kind, name, order: sort_order }])

export const labelsOn = (app: Application) =>
  new Map([
    ...readLabels('category', app.getCachedCategories()),
    ...readLabels('account', app.getCachedAccounts()),
  ])

/** The money on each account, when the page can tell. */
export function moneyOn(app: Application): Map<string, Money> | undefined {
  const accounts = app.getFinancialProjection().value?.accounts
  const moneyOf = ({
    current_balance_minor,
    initial_balance_minor = 0,
  }: NonNullable<typeof accounts>[number]) => ({
    balance: Number(current_balance_minor),
    opening: Number(initial_balance_minor),
  })
  return accounts && new Map(accounts.map((account) => [account.id, moneyOf(account)]))
}

/** Names the first thing in which two states differ. */
export function compare(what: string, found: Map<string, unknown>, expected: Map<string, unknown>) {
  for (const thing of new Set([...expected.keys(), ...found.keys()])) {
    const [is, should] = [found.get(thing), expected.get(thing)]
    if (isDeepStrictEqual(is, should)) continue
    throw new Error(`${what}: ${thing} is ${JSON.stringify(is)}, but should be ${JSON.stringify(should)}`)
  }
}
