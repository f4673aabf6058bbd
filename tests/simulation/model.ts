import { isDeepStrictEqual } from 'node:util'
import type { EntryType, TransactionRow } from '@/ledger/types'

// What the product promises. This knows only what people did, and in which order it reached the server:
//
// - What a person saved is booked once, however often it is sent.
// - Whoever changes something must have seen it as it is now. Else nothing is booked, and they decide: theirs, or the
//   household's.
// - After a change that was refused nothing of the same thing is sent until that decision, and after a refused
//   correction of a balance nothing that would move a balance.

/** Something that was booked. A transfer is one thing, though the ledger keeps a record for each account. */
export interface Entry {
  type: EntryType
  amount: number
  day: string
  notes: string
  account: string
  /** Where a transfer goes. */
  to?: string
}

export type Deed =
  | { kind: 'record'; thing: string; entry: Entry }
  | { kind: 'edit'; thing: string; saw: Entry; change: Partial<Entry> }
  | { kind: 'delete'; thing: string; saw: Entry }
  | { kind: 'count'; thing: string; saw: Money; balance: number }

/** An account as a person sees it: what is on it, and what was on it when the book began. */
export interface Money {
  balance: number
  opening: number
}

interface Book {
  entries: Map<string, Entry>
  openings: Map<string, number>
}

export type Verdict = 'booked' | 'refused'

export type Model = ReturnType<typeof createModel>

export function createModel() {
  const books = new Map<string, Book>()
  /** What was done on a device and has not been booked, by the thing that it concerns. */
  const waiting = new Map<string, Deed[]>()
  const verdicts = new Map<string, Verdict>()

  const bookOf = (id: string) => books.get(id)!
  const line = (device: string, book: string, thing: string) => {
    const key = `${device} ${book} ${thing}`
    if (!waiting.has(key)) waiting.set(key, [])
    return waiting.get(key)!
  }

  function balanceOf({ entries, openings }: Book, account: string): Money {
    const opening = openings.get(account)!
    let balance = opening
    for (const entry of entries.values()) balance += effectOn(account, entry)
    return { balance, opening }
  }

  /** Whether the person saw what they changed as it is now. */
  function isUpToDate(book: Book, deed: Deed): boolean {
    if (deed.kind === 'record') return true
    if (deed.kind === 'count') return isDeepStrictEqual(balanceOf(book, deed.thing), deed.saw)
    const entry = book.entries.get(deed.thing)
    return entry ? isDeepStrictEqual(entry, deed.saw) : deed.kind === 'delete'
  }

  function carryOut(book: Book, deed: Deed) {
    if (deed.kind === 'record') book.entries.set(deed.thing, deed.entry)
    if (deed.kind === 'edit') book.entries.set(deed.thing, { ...deed.saw, ...deed.change })
    if (deed.kind === 'delete') book.entries.delete(deed.thing)
    if (deed.kind === 'count') {
      const { balance, opening } = deed.saw
      book.openings.set(deed.thing, opening + deed.balance - balance)
    }
  }

  return {
    openBook(id: string, accounts: string[]) {
      books.set(id, { entries: new Map(), openings: new Map(accounts.map((account) => [account, 0])) })
    },

    /** A person did something, and the device says that it is saved. */
    saved(device: string, book: string, deed: Deed) {
      line(device, book, deed.thing).push(deed)
    },

    /** A change reaches the server, perhaps not for the first time. */
    arrived(device: string, book: string, thing: string, syncId: string): Verdict {
      const known = verdicts.get(syncId)
      if (known) return known
      const deeds = line(device, book, thing)
      const deed = deeds[0]
      if (!deed) throw new Error(`The server was sent something that nobody did: ${thing}`)
      const verdict = isUpToDate(bookOf(book), deed) ? 'booked' : 'refused'
      if (verdict === 'booked') {
        carryOut(bookOf(book), deed)
        deeds.shift()
      }
      verdicts.set(syncId, verdict)
      return verdict
    },

    /** The person gives up what they did on this device to one thing. */
    yielded(device: string, book: string, thing: string) {
      line(device, book, thing).length = 0
    },

    /** The person wants what they did on this device to hold, now that they have seen what the others did. */
    insisted(device: string, book: string, thing: string, saw: Entry) {
      const deeds = line(device, book, thing).splice(0)
      const change = Object.assign({}, ...deeds.map((deed) => (deed.kind === 'edit' ? deed.change : {})))
      const isDeletion = deeds.some((deed) => deed.kind === 'delete')
      line(device, book, thing).push(isDeletion ? { kind: 'delete', thing, saw } : { kind: 'edit', thing, saw, change })
    },

    waits: (device: string) => [...waiting].some(([key, deeds]) => key.startsWith(`${device} `) && deeds.length),
    entries: (book: string) => bookOf(book).entries,
    balances: (book: string) =>
      new Map([...bookOf(book).openings.keys()].map((account) => [account, balanceOf(bookOf(book), account).balance])),
  }
}

function effectOn(account: string, { type, amount, account: from, to }: Entry): number {
  if (type === 'TRANSFER') return (to === account ? amount : 0) - (from === account ? amount : 0)
  if (from !== account) return 0
  return type === 'INCOME' ? amount : -amount
}

/** What a list of records says, as a person reads it. */
export function readEntries(rows: TransactionRow[]): Map<string, Entry> {
  const entries = new Map<string, Entry>()
  for (const row of rows) {
    const thing = row.batch_id || row.id
    const isIncoming = row.business_kind === 'TRANSFER_IN'
    const other = entries.get(thing)
    entries.set(thing, {
      type: row.type,
      amount: row.amount_minor!,
      day: row.trans_date,
      notes: row.notes ?? '',
      account: isIncoming ? (other?.account ?? '') : row.account_id!,
      ...(row.type === 'TRANSFER' && { to: isIncoming ? row.account_id! : (other?.to ?? '') }),
    })
  }
  return entries
}
