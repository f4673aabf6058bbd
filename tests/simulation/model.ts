import { isDeepStrictEqual } from 'node:util'
import type { EntryType, MetadataKind } from '@/ledger/types'
import type { Device } from './device'
import type { Right, Rights } from './membership'

// What the product promises. The model knows only what people did, and in which order it reached the server:
//
// - What somebody saved is booked, and booked once, however often it is sent.
// - Who changes something must have seen it as it is. Else nothing is booked, and they are asked: theirs, or what stands?
// - Until they have answered, whatever else they do to the same thing on that device waits with it.
// - What several devices make of one plan is one record. Once deleted, it stays so.
// - No money is booked on an account that is gone: a record that names one brings it back.
// - A change counts with the right that its sender has when it arrives. Whoever has left a book takes along what was never
//   confirmed to them, in the archive of their device.
// - A record belongs to whoever made it, whoever changes it later.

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

/** `left` says nothing of the change: should its sender come back before it arrives again, it counts. */
export type Verdict = 'booked' | 'refused' | 'left'
export type Book = ReturnType<typeof createBook>
export type Model = ReturnType<typeof createModel>

const NEEDED: Record<Deed['does'], Right> = {
  record: 'add',
  label: 'add',
  edit: 'edit',
  relabel: 'edit',
  count: 'edit',
  delete: 'delete',
  unlabel: 'delete',
}

/** The money on an account is another thing than the account's name. */
export const moneyIn = (account: string) => `money in ${account}`

/** A change as a device sends it. */
export interface Sent {
  book: string
  thing: string
  syncId: string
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

  function moneyOf(account: string): Money {
    const opening = openings.get(account) ?? 0
    const balance = [...entries.values()].reduce((sum, entry) => sum + effectOn(account, entry), opening)
    return { balance, opening }
  }

  /** Somebody may give up a new account, and with it all that the server would ever have heard of it. */
  const isKnown = (account?: string) => !account || labels.has(account) || goneLabels.has(account)

  const isUsed = (account: string) =>
    Boolean(openings.get(account)) ||
    [...entries.values()].some((entry) => entry.account === account || entry.to === account)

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
        if (versions.has(thing)) return
        authors.set(thing, person)
        return book(thing, deed.entry)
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

  function book(thing: string, entry: Entry) {
    deleted.delete(thing)
    entries.set(thing, { ...entry, version: raiseVersion(thing) })
    for (const account of [entry.account, entry.to]) move(account, goneLabels, labels)
  }

  function receive(deed: Deed, person: string, rights: Rights): Verdict {
    if (!rights[NEEDED[deed.does]] || !isSound(deed)) return 'refused'
    carryOut(deed, person)
    return 'booked'
  }

  const balances = () => new Map(accountsAmong(labels).map((account) => [account, moneyOf(account).balance]))

  return { entries, deleted, labels, versions, authors, balances, receive, book }
}

/** All that was done on every device, and what became of it. */
export function createModel() {
  const books = new Map<string, Book>()
  /** What was done on a device and is not booked, in order, by the thing that it concerns. */
  const lines = new Map<string, Deed[]>()
  const verdicts = new Map<string, Verdict>()
  const refused = new Set<Deed>()
  /** What devices have taken along from books that their owners had left. */
  const archive = new Map<string, Deed | undefined>()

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

    /** A change reaches the server, perhaps not for the first time. Strangers have no rights at all. */
    arrived({ name: device, owner }: Device, event: Sent, rights?: Rights): Verdict {
      const { book, thing, syncId } = event
      const known = verdicts.get(syncId)
      if (known) return known
      if (!rights) return 'left'
      const line = lineOf(device, book, thing)
      const deed = archive.get(syncId) ?? line[0]
      if (!deed) throw new Error(`${device} sends a change of ${thing} that nobody made.`)
      const verdict = books.get(book)!.receive(deed, owner.user.id, rights)
      if (verdict === 'refused') refused.add(deed)
      else if (deed === line[0]) line.shift()
      verdicts.set(syncId, verdict)
      return verdict
    },

    /** The device has put away changes of a book that its owner has left. Some were booked, and it had not heard of that. */
    archived({ name: device }: Device, events: Sent[]) {
      for (const { book, thing, syncId } of events) {
        if (archive.has(syncId)) throw new Error(`${syncId} lies in the archive of the ${device} twice.`)
        const isBooked = verdicts.get(syncId) === 'booked'
        archive.set(syncId, isBooked ? undefined : lineOf(device, book, thing).shift())
      }
    },

    /** Somebody gives up a change that was sent without an answer. If the server has not had it, it never will. */
    calledOff(syncId: string) {
      if (!verdicts.has(syncId)) verdicts.set(syncId, 'refused')
    },

    /** Somebody takes what stands on the server, and gives up what they did. */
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

    /** The things of a book about which a device has to ask, and which it shows as they stand until somebody answers. */
    inQuestion: (device: string, book: string): string[] =>
      [...lines].flatMap(([key, [deed, ...later]]) =>
        deed && refused.has(deed) && !later.length && key.startsWith(`${device} ${book} `) ? deed.thing : [],
      ),

    /** What was done on a device and is neither booked nor given up. */
    waiting: (device: string): Deed[] =>
      [...lines].flatMap(([key, deeds]) => (key.startsWith(`${device} `) ? deeds : [])),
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
