import type { Migration } from '@/protocol/records'
import type { Book, Entry } from './book'
import { thingOf } from './screen'
import type { Asked, Work } from './work'

// For these the server goes through a whole book, and hears others in between.

/** What somebody records while a book is cleared stays. */
export function clear({ book, server }: Asked): Work {
  const waiting = new Set(book.entries.keys())
  return {
    async follow() {
      const shown = await server.entries()
      for (const thing of waiting) {
        if (book.entries.has(thing) && shown.has(thing)) continue
        // Unless somebody has deleted it since.
        book.clear(thing)
        waiting.delete(thing)
      }
    },
    end(answer) {
      if (answer && waiting.size) throw new Error(`A cleared book still holds ${[...waiting].join()}.`)
    },
  }
}

/** Moves the records of a category or an account to another. */
export function migrate({ book, body, server }: Asked<Migration>): Work {
  const move = (entry: Entry) =>
    'source_category_id' in body
      ? moveCategory(entry, body.source_category_id, body.target_category_id)
      : moveAccount(entry, body.source_account_id, body.target_account_id)
  const isWaiting = (thing: string) => book.entries.has(thing) && move(book.entries.get(thing)!)
  const waiting = new Set([...book.entries.keys()].filter(isWaiting))
  return {
    async follow() {
      const shown = await server.entries()
      for (const [thing, entry] of book.entries) {
        const moved = move(entry)
        if (!moved || placeOf(shown.get(thing)) !== placeOf(moved)) continue
        book.book(thing, moved)
        // Somebody may put it back where it was.
        waiting.delete(thing)
      }
    },
    end(answer) {
      const left = [...waiting].find(isWaiting)
      if (answer && left) throw new Error(`${left} was not moved.`)
    },
  }
}

const placeOf = (entry?: Entry) => [entry?.category, entry?.account, entry?.to].join()

const moveCategory = (entry: Entry, from: string, to: string) =>
  entry.category === from ? { ...entry, category: to } : undefined

/** A transfer between the two accounts would lose its other side. */
function moveAccount(entry: Entry, from: string, to: string): Entry | undefined {
  const sides = [entry.account, entry.to]
  if (!sides.includes(from) || sides.includes(to)) return undefined
  const [account, other] = sides.map((side) => (side === from ? to : side))
  return { ...entry, account: account!, ...(entry.to && { to: other }) }
}

/** Brings back one record of the recycle bin, or all. */
export async function restore({ book, id, server }: Asked): Promise<Work> {
  const rows = await server.bin()
  const bin = new Set(rows.map(thingOf))
  const differing = [...bin, ...book.deleted.keys()].find(
    (thing) => bin.has(thing) !== book.deleted.has(thing),
  )
  if (differing) throw new Error(`The recycle bin is wrong about ${differing}.`)

  const waiting = new Set(rows.filter((row) => !id || row.id === id).map(thingOf))
  /** What paid their debt, or was imported in their place, may be deleted as soon as the server has passed them. */
  const mayStay = new Set<string>()
  return {
    async follow() {
      const shown = await server.entries()
      for (const thing of waiting) {
        if (!shown.has(thing)) continue
        waiting.delete(thing)
        const entry = book.deleted.get(thing)
        // Somebody else may bring it back at the same moment.
        if (entry) book.book(thing, entry)
        await checkDebt(thing)
      }
      for (const thing of waiting) {
        if (isPaidAnyway(book, thing) || isImportedAgain(book, thing)) mayStay.add(thing)
      }
    },
    end() {
      const left = [...waiting].find((thing) => !mayStay.has(thing))
      if (left) throw new Error(`${left} does not come back.`)
    },
  }

  /** A debt that was paid in another way since is not paid twice. */
  async function checkDebt(thing: string) {
    const debt = book.settlements.get(thing)
    if (!debt || !isPaidAnyway(book, thing)) return
    const { settlement_transfers } = await server.settlement(debt.month)
    const isTooMuch = settlement_transfers.some(({ to_user_id }) => to_user_id === debt.from)
    if (isTooMuch) throw new Error(`${thing} came back, and its debt is paid twice.`)
  }
}

/** Whether the line of a file that it came from stands in the book once more. */
const isImportedAgain = ({ imported, entries }: Book, thing: string) =>
  [...imported.values()].some(
    (things) => things.includes(thing) && things.some((other) => other !== thing && entries.has(other)),
  )

/** Whether something else has settled the same debt, or a part of it. */
function isPaidAnyway({ settlements, entries }: Book, thing: string): boolean {
  const debt = settlements.get(thing)
  return [...settlements].some(
    ([other, { month, from, to }]) =>
      other !== thing &&
      entries.has(other) &&
      month === debt?.month &&
      (from === debt.from || to === debt.to),
  )
}
