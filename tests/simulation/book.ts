import { isDeepStrictEqual } from 'node:util'
import type { EntryType, MetadataKind } from '@/ledger/types'
import type { Right, Rights } from './membership'

/** Something that was booked. A transfer is one thing, though the ledger keeps a record for each of its accounts. */
export interface Entry {
  type: EntryType
  amount: number
  day: string
  time: string
  notes: string
  tag: string
  category: string
  /** Their addresses, as the record holds them. */
  pictures: string
  account: string
  /** Where a transfer goes. */
  to?: string
  /** How often it was changed: what was deleted and restored is no longer what somebody saw before. */
  version: number
}

/** A category or an account. */
export interface Label {
  kind: MetadataKind
  name: string
  order: number
}

/** An account as a person counts it: what is on it now, and what was on it when the book began. */
export interface Money {
  balance: number
  opening: number
}

/** What may be spent in a month, and what was added to that later. */
export interface Budget {
  planned: number
  added: number
}

/** The debt of a month that a thing has settled. */
export interface Settled {
  month: string
  from: string
  to: string
}

/** What somebody did to one thing, with what they saw before them. */
export type Deed = { thing: string } & (
  | { does: 'record'; entry: Entry }
  | { does: 'edit'; saw: Entry; change: Partial<Entry> }
  | { does: 'delete'; saw: Entry }
  | { does: 'count'; account: string; saw: Money; balance: number }
  | { does: 'label'; label: Label }
  /** A new name, or a new order of several. */
  | { does: 'relabel'; labels: { id: string; saw: Partial<Label>; change: Partial<Label> }[] }
  | { does: 'unlabel'; saw: Label }
)

export type Book = ReturnType<typeof createBook>

const NEEDED: Record<Deed['does'], Right> = {
  record: 'add',
  label: 'add',
  edit: 'edit',
  relabel: 'edit',
  count: 'edit',
  delete: 'delete',
  unlabel: 'delete',
}

/** One book as it stands on the server. */
export function createBook(labels: Map<string, Label>) {
  const entries = new Map<string, Entry>()
  const deleted = new Map<string, Entry>()
  const goneLabels = new Map<string, Label>()
  const openings = new Map<string, number>()
  /** How often each thing was booked, deleted ones included. */
  const versions = new Map<string, number>()
  const authors = new Map<string, string>()
  /** What was recorded on a day, with the thing that it became. */
  const records = new Map<string, string>()
  /** What devices are to record by themselves, by its notes. */
  const awaited = new Map<string, Partial<Entry>>()
  const settlements = new Map<string, Settled>()
  /** What was made of each bill of a file. */
  const imported = new Map<string, string[]>()
  /** What is never done a second time. */
  const done = new Set<string>()
  const cleared = new Set<string>()
  /** By month and category. */
  const budgets = new Map<string, Budget>()

  function moneyOf(account: string): Money {
    const opening = openings.get(account) ?? 0
    const balance = [...entries.values()].reduce((sum, entry) => sum + effectOn(account, entry), opening)
    return { balance, opening }
  }

  /** Somebody may give up a new account, and with it all that the server would ever have heard of it. */
  const isKnown = (account?: string) => !account || labels.has(account) || goneLabels.has(account)

  const isUsed = (label: string) =>
    Boolean(openings.get(label)) ||
    [...budgets.keys()].some((name) => name.endsWith(label)) ||
    [...entries.values()].some((entry) => entry.account === label || entry.to === label)

  /** Whether somebody saw what they changed as it is. What is gone already may be deleted once more. */
  function isSound(deed: Deed): boolean {
    const { thing } = deed
    switch (deed.does) {
      case 'record':
        return isKnown(deed.entry.account) && isKnown(deed.entry.to)
      case 'edit':
        return isDeepStrictEqual(entries.get(thing), deed.saw) && isKnown(deed.change.account)
      case 'delete':
        return !entries.has(thing) || isDeepStrictEqual(entries.get(thing), deed.saw)
      case 'count':
        return labels.has(deed.account) && isDeepStrictEqual(moneyOf(deed.account), deed.saw)
      case 'label':
        return true
      case 'relabel':
        return deed.labels.every(({ id, saw }) =>
          isDeepStrictEqual(labels.get(id), { ...labels.get(id), ...saw }),
        )
      case 'unlabel':
        return !labels.has(thing) || (isDeepStrictEqual(labels.get(thing), deed.saw) && !isUsed(thing))
    }
  }

  function carryOut(deed: Deed, person: string) {
    const { thing } = deed
    switch (deed.does) {
      case 'record':
        return versions.has(thing) ? undefined : record(thing, deed.entry, person)
      case 'edit':
        return book(thing, { ...deed.saw, ...deed.change })
      case 'delete':
        return remove(thing)
      case 'count':
        return openings.set(deed.account, deed.saw.opening + deed.balance - deed.saw.balance)
      case 'label':
        return labels.set(thing, deed.label)
      case 'relabel':
        return deed.labels.forEach(({ id, change }) => labels.set(id, { ...labels.get(id)!, ...change }))
      case 'unlabel':
        return move(thing, labels, goneLabels)
    }
  }

  function raiseVersion(thing: string): number {
    const version = (versions.get(thing) ?? 0) + 1
    versions.set(thing, version)
    return version
  }

  function remove(thing: string) {
    const entry = entries.get(thing)
    if (!entry) return
    deleted.set(thing, entry)
    entries.delete(thing)
    raiseVersion(thing)
  }

  function record(thing: string, entry: Entry, person: string) {
    const name = `${entry.day} ${entry.notes}`
    if (records.has(name)) throw new Error(`${name} is recorded twice: ${records.get(name)} and ${thing}.`)
    if (!isDeepStrictEqual(entry, { ...entry, ...awaited.get(entry.notes) })) {
      throw new Error(`${thing} does not tell what is known of it: ${JSON.stringify(entry)}`)
    }
    records.set(name, thing)
    add(thing, entry, person)
  }

  function add(thing: string, entry: Entry, person: string) {
    authors.set(thing, person)
    book(thing, entry)
  }

  function book(thing: string, entry: Entry) {
    deleted.delete(thing)
    entries.set(thing, { ...entry, version: raiseVersion(thing) })
    for (const account of [entry.account, entry.to]) move(account, goneLabels, labels)
  }

  /** It is gone for good, and not in the recycle bin. */
  function clear(thing: string) {
    if (!entries.delete(thing)) return
    cleared.add(thing)
    raiseVersion(thing)
  }

  /** How the budgets of a month stand: that of everything, and those of single categories. */
  function budgetsOf(month: string) {
    const expenses = [...entries.values()].filter(
      ({ type, day }) => type === 'EXPENSE' && day.startsWith(month),
    )
    const statusOf = (category: string) => {
      const counted = expenses.filter((entry) => !category || entry.category === category)
      const spent = counted.reduce((sum, { amount }) => sum + amount, 0)
      return { planned: 0, added: 0, ...budgets.get(`${month} ${category}`), spent }
    }
    const categories = [...labels.keys()].filter((id) => budgets.has(`${month} ${id}`))
    return new Map(['', ...categories].map((category) => [category, statusOf(category)]))
  }

  const isRecorded = (notes: string) => [...records.keys()].some((name) => name.endsWith(` ${notes}`))

  function receive(deed: Deed, person: string, rights: Rights): 'booked' | 'refused' {
    if (!rights[NEEDED[deed.does]] || !isSound(deed)) return 'refused'
    carryOut(deed, person)
    return 'booked'
  }

  const balances = () => new Map(accountsAmong(labels).map((account) => [account, moneyOf(account).balance]))

  return {
    entries,
    deleted,
    labels,
    versions,
    authors,
    awaited,
    settlements,
    imported,
    done,
    budgets,
    balances,
    budgetsOf,
    isRecorded,
    receive,
    add,
    book,
    clear,
    cleared,
  }
}

/** What an entry adds to an account, or takes from it. */
export function effectOn(account: string, { type, amount, account: from, to }: Entry): number {
  if (type === 'TRANSFER') return (to === account ? amount : 0) - (from === account ? amount : 0)
  if (from !== account) return 0
  return type === 'INCOME' ? amount : -amount
}

const accountsAmong = (labels: Map<string, Label>) =>
  [...labels].flatMap(([id, { kind }]) => (kind === 'account' ? id : []))

function move(id: string | undefined, from: Map<string, Label>, to: Map<string, Label>) {
  const label = id && from.get(id)
  if (!label) return
  from.delete(id)
  to.set(id, label)
}
