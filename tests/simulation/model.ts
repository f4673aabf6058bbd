import type { Book, Deed, Entry } from './book'
import type { Device } from './device'
import type { Rights } from './membership'

// What the product promises. The model knows only what people did, and in which order it reached the server:
//
// - What somebody saved is booked, and booked once, however often it is sent.
// - Who changes something must have seen it as it is. Else nothing is booked, and they are asked: theirs, or what stands?
// - Until they have answered, whatever else they do to the same thing on that device waits with it.
// - What several devices make of one plan is one record, and so is what several notices tell of one payment. Once deleted, it
//   stays so.
// - What the server books by itself, such as the bills of a file, it books once, also when somebody presses again. A debt
//   is not paid twice.
// - When a book is cleared, what it held is gone for good. What is recorded meanwhile stays.
// - No money is booked on an account that is gone: a record that names one brings it back.
// - A change counts with the right that its sender has when it arrives. Whoever has left a book takes along what was never
//   confirmed to them, in the archive of their device.
// - A record belongs to whoever made it, whoever changes it later.
// - When a device is lost, another one goes on with what it had packed. Should it turn up again, still all is booked once.

/** `left` says nothing of the change: should its sender come back before it arrives again, it counts. */
export type Verdict = 'booked' | 'refused' | 'left'
export type Model = ReturnType<typeof createModel>

/** The money on an account is another thing than the account's name. */
export const moneyIn = (account: string) => `money in ${account}`

/** A change as a device sends it. */
export interface Sent {
  book: string
  thing: string
  syncId: string
  /** What the device has recorded by itself: of a plan, or of a payment that it saw. */
  recorded?: Entry
}

/** All that was done on every device, and what became of it. */
export function createModel() {
  const books = new Map<string, Book>()
  /** What was done on a device and is not booked, in order, by the thing that it concerns. */
  const lines = new Map<string, Deed[]>()
  const verdicts = new Map<string, Verdict>()
  const refused = new Set<Deed>()
  const givenUp = new Set<string>()
  /** The notes of what was given up before it was ever booked. */
  const unwanted = new Set<string>()
  /** What devices have taken along from books that their owners had left. */
  const archive = new Map<string, Deed | undefined>()
  /** What lay in the package of a device, and may be sent by another one, too. */
  const packages = new Map<string, Deed>()
  const claimed = new Set<string>()

  function lineOf(device: string, book: string, thing: string): Deed[] {
    const key = `${device} ${book} ${thing}`
    if (!lines.has(key)) lines.set(key, [])
    return lines.get(key)!
  }

  /** Of what a device records by itself nobody hears before it is sent. */
  function heardOf(device: string, { book, thing, syncId, recorded: entry }: Sent): Deed[] {
    const line = lineOf(device, book, thing)
    if (entry && line[0]?.does !== 'record') {
      line.unshift(packages.get(syncId) ?? { thing, does: 'record', entry })
    }
    return line
  }

  function deedOf(device: string, event: Sent): Deed | undefined {
    const left = archive.get(event.syncId)
    if (left) return left
    const [first] = heardOf(device, event)
    return packages.get(event.syncId) ?? first
  }

  /** It waits no longer, on whatever device. */
  function strike(deed: Deed) {
    for (const line of lines.values()) if (line[0] === deed) line.shift()
  }

  return {
    books,
    /** The server has gone back to an older copy: what follows is no longer foretold. */
    isOver: false,
    /** What somebody has deleted or given up since then. */
    givenUp,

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
      const deed = deedOf(device, event)
      if (!deed) throw new Error(`${device} sends a change of ${thing} that nobody made.`)
      const verdict = books.get(book)!.receive(deed, owner.user.id, rights)
      if (verdict === 'refused') refused.add(deed)
      else strike(deed)
      verdicts.set(syncId, verdict)
      return verdict
    },

    /** The device has put away changes of a book that its owner has left. Some were booked, and it had not heard of that. */
    archived({ name: device }: Device, events: Sent[]) {
      for (const event of events) {
        const { syncId } = event
        const isPacked = packages.has(syncId)
        if (archive.has(syncId) && !isPacked) {
          throw new Error(`${syncId} lies in the archive of the ${device} twice.`)
        }
        const isBooked = verdicts.get(syncId) === 'booked'
        const deed = isBooked ? undefined : deedOf(device, event)
        archive.set(syncId, deed)
        const line = lineOf(device, event.book, event.thing)
        if (deed && deed === line[0]) line.shift()
      }
    },

    /** Somebody has a package of all that was done on the device and is not booked. */
    packed({ name: device }: Device, events: Sent[]) {
      const left = new Map<string, Deed[]>()
      for (const event of events) {
        const { book, thing, syncId, recorded: entry } = event
        if (verdicts.get(syncId) === 'booked') continue
        const line = left.get(thing) ?? [...lineOf(device, book, thing)]
        left.set(thing, line)
        const isUnheard = entry && line[0]?.does !== 'record'
        const deed: Deed | undefined = isUnheard ? { thing, does: 'record', entry } : line.shift()
        if (deed) packages.set(syncId, deed)
      }
    },

    /** Another device has these in its outbox. Gives those that it has just taken over from a package. */
    claimed({ name: device }: Device, events: Sent[]): string[] {
      const taken = events.filter(({ syncId }) => packages.has(syncId) && !claimed.has(syncId))
      for (const { book, thing, syncId } of taken) {
        claimed.add(syncId)
        if (verdicts.get(syncId) !== 'booked') lineOf(device, book, thing).push(packages.get(syncId)!)
      }
      return taken.map(({ syncId }) => syncId)
    },

    /** Somebody gives up a change that was sent without an answer. If the server has not had it, it never will. */
    calledOff({ name: device }: Device, event: Sent) {
      if (verdicts.has(event.syncId)) return
      verdicts.set(event.syncId, 'refused')
      const line = heardOf(device, event)
      const deed = packages.get(event.syncId) ?? line.find((other) => !refused.has(other))
      if (deed) refused.add(deed)
    },

    /** Somebody takes what stands on the server, and gives up what they did. */
    yielded(device: string, book: string, thing: string) {
      givenUp.add(thing)
      const deeds = lineOf(device, book, thing).splice(0)
      for (const deed of deeds) if (deed.does === 'record') unwanted.add(deed.entry.notes)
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

    /** Whether a device was to record this by itself, and has not. */
    lacks: (book: string, notes: string): boolean =>
      !books.get(book)!.isRecorded(notes) && !unwanted.has(notes),

    /** The things of a book about which a device has to ask, and which it shows as they stand until somebody answers. */
    inQuestion: (device: string, book: string): string[] =>
      [...lines].flatMap(([key, [deed, ...later]]) =>
        deed && refused.has(deed) && !later.length && key.startsWith(`${device} ${book} `) ? deed.thing : [],
      ),

    /** What was done on a device in a book, and is neither booked nor refused. */
    unsent: (device: string, book: string): Deed[] =>
      [...lines].flatMap(([key, deeds]) =>
        key.startsWith(`${device} ${book} `) ? deeds.filter((deed) => !refused.has(deed)) : [],
      ),

    /** What was done on a device and is neither booked nor given up. */
    waiting: (device: string): Deed[] =>
      [...lines].flatMap(([key, deeds]) => (key.startsWith(`${device} `) ? deeds : [])),
  }
}
