import { isDeepStrictEqual } from 'node:util'
import type { TextDraftCommit } from '@/protocol/ai-drafts'
import type { ImportResult } from '@/protocol/bill-import'
import type { BudgetAdjustRequest, BudgetScope, BudgetSetRequest } from '@/protocol/budgets'
import type { SettleRequest } from '@/protocol/settlement'
import { billsIn, type Bill } from './bills'
import type { Book, Budget, Entry } from './book'
import { inMinor } from './ideas'
import type { Asked, Work } from './work'

// What the server books by itself. Nothing of it is booked twice, however often somebody presses.

/** Only a debt that is open can be settled. */
export async function settle(asked: Asked<SettleRequest>): Promise<Work> {
  const { book, body, server } = asked
  const { month, from_user_id: from, to_user_id: to, amount, notes } = body
  const { settlement_transfers } = await server.settlement(month)
  const isOpen = settlement_transfers.some(
    (transfer) => transfer.from_user_id === from && transfer.to_user_id === to && transfer.amount === amount,
  )
  return {
    async end(answer) {
      if (isOpen && !answer) throw new Error('An open debt could not be settled.')
      if (answer && !isOpen) throw new Error('A debt was settled that was not open.')
      const [thing] = await takeNew(asked, answer ? [{ notes }] : [])
      if (thing) book.settlements.set(thing, { month, from, to })
    },
  }
}

/** Who reads files into a book at the same time: which of them booked a line nobody can say. */
const importing = new WeakMap<Book, { people: Set<string>; running: number }>()

/** However often a file is read, each of its bills stands in the book once, also those that somebody had typed. */
export function importBills({ person, book, body, server }: Asked<FormData>): Work {
  const thingsOf = ({ notes }: Bill) => book.imported.get(notes) ?? []
  const isThere = (bill: Bill) =>
    thingsOf(bill).some((thing) => book.entries.has(thing)) ||
    [...book.entries.values()].some((entry) => isDeepStrictEqual(entry, { ...entry, ...bill }))
  const bills = billsIn((body.get('file') as File).name)
  const missing = bills.filter((bill) => !isThere(bill))
  const came = new Set<Bill>()
  const before = new Map(bills.map((bill) => [bill, thingsOf(bill).length]))
  /** Somebody else's file may have brought it, and it may have been deleted since. */
  const hasCome = (bill: Bill) => thingsOf(bill).length > before.get(bill)!
  let together = importing.get(book)
  if (!together?.running) importing.set(book, (together = { people: new Set(), running: 0 }))
  const { people } = together
  people.add(person.user.id)
  together.running += 1
  return {
    async follow() {
      const authors = people.size > 1 ? await server.authors() : undefined
      for (const [thing, entry] of await newsFor(book, server)) {
        const bill = bills.find(({ notes }) => notes === entry.notes)
        // What stood there when it began may have been deleted since.
        if (!bill || came.has(bill) || (!missing.includes(bill) && isThere(bill))) continue
        came.add(bill)
        book.imported.set(bill.notes, [...thingsOf(bill), thing])
        book.add(thing, { ...entry, ...bill }, authors?.get(thing) ?? person.user.id)
      }
    },
    end(answer) {
      together.running -= 1
      if (!answer) return
      // A payment that stands there in other words is left out, and the answer names its line, which the header precedes.
      const { alike_lines = [] } = answer as ImportResult
      const isAlike = (bill: Bill) => alike_lines.includes(bills.indexOf(bill) + 2)
      const left = missing.find((bill) => !hasCome(bill) && !isThere(bill) && !isAlike(bill))
      if (left) throw new Error(`${left.notes} was not imported.`)
    },
  }
}

/** Books what the assistant has understood, as somebody has corrected it. */
export const bookDraft = (asked: Asked<TextDraftCommit>): Work => ({
  async end(answer) {
    const { book, id, body } = asked
    const told = body.items.map(({ amount, notes }) => ({ amount: inMinor(amount!), notes }))
    await takeNew(asked, answer && !book.done.has(id) ? told : [])
    if (answer) book.done.add(id)
  },
})

export const setBudget = ({ book, body }: Asked<BudgetSetRequest>): Work => ({
  end(answer) {
    if (answer) budgetOf(book, body).planned = inMinor(body.amount)
  },
})

/** Each time for another reason. */
export const addToBudget = ({ book, body }: Asked<BudgetAdjustRequest>): Work => ({
  end(answer) {
    const { delta, reason = '' } = body
    if (!answer) return
    if (book.done.has(reason)) throw new Error(`${delta} is added to a budget twice for ${reason}.`)
    book.done.add(reason)
    budgetOf(book, body).added += inMinor(delta)
  },
})

function budgetOf({ budgets }: Book, { year, month, category_id }: BudgetScope): Budget {
  const name = `${year}-0${month} ${category_id ?? ''}`
  const budget = budgets.get(name) ?? { planned: 0, added: 0 }
  budgets.set(name, budget)
  return budget
}

const newsFor = async ({ versions }: Book, server: Asked['server']) =>
  new Map([...(await server.entries())].filter(([thing]) => !versions.has(thing)))

/** Takes over what the server has just booked: this, and nothing else. Gives the things that it became. */
async function takeNew({ person, book, server }: Asked, expected: Partial<Entry>[]): Promise<string[]> {
  const news = await newsFor(book, server)
  const things = expected.map((told) => {
    const found = [...news].find(([, entry]) => isDeepStrictEqual(entry, { ...entry, ...told }))
    if (!found) throw new Error(`The server has not booked ${JSON.stringify(told)}.`)
    const [thing, entry] = found
    news.delete(thing)
    book.add(thing, entry, person.user.id)
    return thing
  })
  if (news.size) throw new Error(`Nobody has asked the server for ${JSON.stringify([...news])}.`)
  return things
}
