import type { TransactionRow } from '@/ledger/types'
import type { Device } from './browser'
import type { Application } from './load-page'
import { readEntries, type Deed, type Entry, type Model } from './model'
import type { World } from './world'

/** A person before an open page. */
export interface Person {
  device: Device
  app: Application
}

const ONE_AT_MOST = 1

/** What people do with their ledger, each by what they see on the screen at that moment. */
export function createDeeds({ chance, clock, note }: World, model: Model) {
  let done = 0

  /** No two deeds leave the same behind, so that what a person saw says all about how new it was. */
  const mark = () => `#${(done += 1)}`
  const amount = () => (done += 1) * 100 + chance.between(0, 99)
  const inYuan = (minor: number) => (minor / 100).toFixed(2)
  const day = () => `2027-0${chance.between(1, 3)}-${chance.between(10, 28)}`

  /** Does something, and sees to it that the screen shows it at once, whatever the line is like. */
  async function save({ device, app }: Person, deed: Deed, act: () => Promise<unknown>) {
    const book = app.getActiveBookId()
    note(device.name, deed)
    await clock.wait(act())
    model.saved(device.name, book, deed)
  }

  const entriesOf = ({ app }: Person) => readEntries(app.listBookRows())
  const rowOf = ({ app }: Person, thing: string) =>
    chance.pick(app.listBookRows().filter((row) => (row.batch_id || row.id) === thing))

  const pickEntry = (person: Person) => {
    const entries = [...entriesOf(person)]
    return entries.length ? chance.pick(entries.slice(0, 12)) : undefined
  }

  async function record(person: Person) {
    const { app, device } = person
    const entry = {
      type: chance.pick(['EXPENSE', 'INCOME'] as const),
      amount: amount(),
      day: day(),
      notes: mark(),
      account: chance.pick(app.getCachedAccounts().slice(0, 3)).id,
    }
    const row = await clock.wait(
      app.createTransaction({
        type: entry.type,
        amount: inYuan(entry.amount),
        trans_date: entry.day,
        notes: entry.notes,
        account_id: entry.account,
        category_id: chance.pick(app.getCachedCategories(entry.type)).id,
      }),
    )
    const deed: Deed = { kind: 'record', thing: row.id, entry }
    note(device.name, deed)
    model.saved(device.name, app.getActiveBookId(), deed)
  }

  async function transfer(person: Person) {
    const { app, device } = person
    const [from, to] = app.getCachedAccounts()
    const minor = amount()
    const notes = mark()
    const { batch_id } = await clock.wait(
      app.createTransfer({ from_account_id: from!.id, to_account_id: to!.id, amount: inYuan(minor), remark: notes }),
    )
    const entry = entriesOf(person).get(batch_id)!
    const deed: Deed = { kind: 'record', thing: batch_id, entry: { ...entry, type: 'TRANSFER', amount: minor, notes } }
    note(device.name, deed)
    model.saved(device.name, app.getActiveBookId(), deed)
  }

  async function edit(person: Person) {
    const found = pickEntry(person)
    if (!found) return
    const [thing, saw] = found
    const changes: Partial<Entry>[] = [{ notes: mark() }, { amount: amount() }, { notes: mark(), day: day() }]
    if (saw.type !== 'TRANSFER') changes.push({ amount: amount(), account: chance.pick(person.app.getCachedAccounts().slice(0, 3)).id })
    const change = chance.pick(changes)
    await save(person, { kind: 'edit', thing, saw, change }, () =>
      person.app.updateTransaction(rowOf(person, thing).id, fieldsOf(change)),
    )
  }

  const fieldsOf = ({ amount: minor, day: trans_date, notes, account }: Partial<Entry>): Partial<TransactionRow> => ({
    ...(minor !== undefined && { amount: inYuan(minor) }),
    ...(trans_date && { trans_date }),
    ...(notes !== undefined && { notes }),
    ...(account && { account_id: account }),
  })

  async function remove(person: Person) {
    const found = pickEntry(person)
    if (!found) return
    const [thing, saw] = found
    await save(person, { kind: 'delete', thing, saw }, () => person.app.deleteTransaction(rowOf(person, thing).id))
  }

  /** Counts the money in an account, and corrects the balance. */
  async function count(person: Person) {
    const { app } = person
    await clock.wait(app.ensureFinancialProjection())
    const accounts = app.getFinancialProjection().value?.accounts
    if (!accounts) return
    const account = chance.pick(accounts.slice(0, 3))
    const balance = amount()
    const saw = { balance: Number(account.current_balance_minor), opening: Number(account.initial_balance_minor) }
    await save(person, { kind: 'count', thing: account.id, saw, balance }, () =>
      app.adjustAccountBalance(account.id, inYuan(balance), mark(), account.current_balance_minor),
    )
  }

  return { record, transfer, edit, remove, count }
}
