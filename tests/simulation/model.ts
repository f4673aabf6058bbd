import { isDeepStrictEqual } from 'node:util'
import type { EntryType, MetadataKind } from '@/ledger/types'

// What the product promises. The model knows only what people did, and in which order it reached the server:
//
// - What somebody saved is booked once, however often it is sent.
// - Who changes something must have seen it as it is. Else nothing is booked, and they are asked: theirs, or what stands?
// - Until they have answered, whatever else they do to the same thing on that device waits.
// - What two devices make of one plan is one record. Once deleted, it stays so.
// - No money is booked on an account that is gone: a record that names one brings it back.

/** Something that was booked. A transfer is one thing, though the ledger keeps a record for each of its accounts. */
export interface Entry {
  type: EntryType
  amount: number
  day: string
  notes: string
  account: string
  /** Where a transfer goes. */
  to?: string
}

/** A category or an account. */
export interface Label {
  kind: MetadataKind
  name: string
  order: number
}

/** An account's money as a person sees it: what is on it now, and what was on it when the book began. */
export interface Money {
  balance: number
  opening: number
}

/** What somebody did, with what they saw before them. Several labels at once are a new order. */
export type Deed = { thing: string } & (
  | { does: 'record'; entry: Entry }
  | { does: 'edit'; saw: Entry; change: Partial<Entry> }
  | { does: 'delete'; saw: Entry }
  | { does: 'count'; account: string; saw: Money; balance: number }
  | { does: 'label'; label: Label }
  | { does: 'relabel'; labels: { thing: string; saw: Partial<Label>; change: Partial<Label> }[] }
  | { does: 'unlabel'; saw: Label }
)

/** The money on an account is another thing than the account. */
export const moneyOf = (account: string) => `money on ${account}`

export type Verdict = 'booked' | 'refused'
export type Book = ReturnType<typeof createBook>
export type Model = ReturnType<typeof createModel>

/** One book as it stands on the server. */
export function createBook(labels: [thing: string, label: Label][]) {
  const entries = new Map<string, Entry>()
  const shown = new Map(labels)
  const gone = new Map<string, Label>()
  const openings = new Map<string, number>()
  const everBooked = new Set<string>()

  function moneyOn(account: string): Money {
    const opening = openings.get(account) ?? 0
    const effects = [...entries.values()].map((entry) => effectOn(account, entry))
    return { balance: effects.reduce((sum, effect) => sum + effect, opening), opening }
  }

  const isUsed = (account: string) =>
    Boolean(openings.get(account)) ||
    [...entries.values()].some(({ account: from, to }) => from === account || to === account)

  /** An account that was made on a device may have been given up before the server heard of it. */
  const isKnown = (account?: string) => !account || shown.has(account) || gone.has(account)

  /** Whether the person saw what they changed as it is. What is gone already may be deleted again. */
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
        return shown.has(deed.account) && isDeepStrictEqual(moneyOn(deed.account), deed.saw)
      case 'relabel':
        return deed.labels.every(({ thing: id, saw }) => shown.has(id) && includes(shown.get(id)!, saw))
      case 'unlabel':
        return !shown.has(thing) || (isDeepStrictEqual(shown.get(thing), deed.saw) && !isUsed(thing))
      default:
        return true
    }
  }

  function book(thing: string, entry: Entry) {
    everBooked.add(thing)
    entries.set(thing, entry)
    for (const account of [entry.account, entry.to]) {
      if (account && gone.has(account)) {
        shown.set(account, gone.get(account)!)
        gone.delete(account)
      }
    }
  }

  function carryOut(deed: Deed) {
    const { thing } = deed
    switch (deed.does) {
      case 'record':
        if (!everBooked.has(thing)) book(thing, deed.entry)
        return
      case 'edit':
        return book(thing, { ...entries.get(thing)!, ...deed.change })
      case 'delete':
        return void entries.delete(thing)
      case 'count':
        return void openings.set(deed.account, deed.saw.opening + deed.balance - deed.saw.balance)
      case 'label':
        return void shown.set(thing, deed.label)
      case 'relabel':
        for (const { thing: id, change } of deed.labels) shown.set(id, { ...shown.get(id)!, ...change })
        return
      case 'unlabel':
        if (shown.has(thing)) gone.set(thing, shown.get(thing)!)
        shown.delete(thing)
    }
  }

  return {
    entries,
    labels: shown,
    balances: () => new Map(accountsOf(shown).map((account) => [account, moneyOn(account).balance])),
    receive(deed: Deed): Verdict {
      if (!isSound(deed)) return 'refused'
      carryOut(deed)
      return 'booked'
    },
  }
}

/** All that was done, on every device, and what became of it. */
export function createModel() {
  const books = new Map<string, Book>()
  /** What was done on a device and is not booked, by the thing that it is about. */
  const lines = new Map<string, Deed[]>()
  const verdicts = new Map<string, Verdict>()

  function lineOf(device: string, book: string, thing: string): Deed[] {
    const key = `${device} ${book} ${thing}`
    if (!lines.has(key)) lines.set(key, [])
    return lines.get(key)!
  }

  return {
    books,

    /** The device says that it is saved. */
    saved(device: string, book: string, deed: Deed) {
      lineOf(device, book, deed.thing).push(deed)
    },

    /** A change reaches the server, perhaps not for the first time. */
    arrived(device: string, book: string, thing: string, syncId: string): Verdict {
      const known = verdicts.get(syncId)
      if (known) return known
      const line = lineOf(device, book, thing)
      if (!line.length) throw new Error(`${device} sent a change of ${thing} that nobody made.`)
      const verdict = books.get(book)!.receive(line[0]!)
      if (verdict === 'booked') line.shift()
      verdicts.set(syncId, verdict)
      return verdict
    },

    /** Somebody gives up a change that was sent without an answer. If the server has not had it, it never will. */
    calledOff(syncId: string) {
      if (!verdicts.has(syncId)) verdicts.set(syncId, 'refused')
    },

    /** Somebody takes what stands on the server instead of their own. */
    yielded(device: string, book: string, thing: string) {
      lineOf(device, book, thing).length = 0
    },

    /** Somebody has seen what stands on the server, and wants their own all the same. */
    insisted(device: string, book: string, thing: string, saw: Entry) {
      const line = lineOf(device, book, thing)
      const change = Object.assign({}, ...line.map((deed) => (deed.does === 'edit' ? deed.change : {})))
      const isDeletion = line.some(({ does }) => does === 'delete')
      line.splice(
        0,
        Infinity,
        isDeletion ? { thing, does: 'delete', saw } : { thing, does: 'edit', saw, change },
      )
    },

    /** What was done on a device and is neither booked nor given up. */
    open: (device: string): Deed[] =>
      [...lines].flatMap(([key, deeds]) => (key.startsWith(`${device} `) ? deeds : [])),
  }
}

const accountsOf = (labels: Map<string, Label>) =>
  [...labels].flatMap(([thing, { kind }]) => (kind === 'account' ? thing : []))

const includes = (label: Label, seen: Partial<Label>) => isDeepStrictEqual(label, { ...label, ...seen })

export function effectOn(account: string, { type, amount, account: from, to }: Entry): number {
  if (type === 'TRANSFER') return (to === account ? amount : 0) - (from === account ? amount : 0)
  if (from !== account) return 0
  return type === 'INCOME' ? amount : -amount
}
