import type { TransactionRow } from '@/ledger/types'
import { MONTHS } from './checks'
import type { Household } from './household'
import type { Entry, Model } from './model'
import { readEntries, thingOf } from './screen'
import type { World } from './world'

/** What the server does by itself when somebody asks for it, under devices on which changes wait. */
export function createServerDeeds({ chance, story }: World, household: Household, model: Model) {
  const { askAs, owner, sharedBook } = household

  /** The owner does it, in the book where others are at work. */
  async function request(method: string, path: string, body?: object) {
    const { status, body: answer } = await askAs(owner, method, path, body)
    story.tell('server', 'is asked for', path, body ?? '', 'and answers', status)
    return { status, answer: JSON.parse(answer) }
  }
  const ofBook = (path: string) => `/api/transactions/${path}?book_id=${sharedBook()}`
  const book = () => model.books.get(sharedBook())!

  async function readBin(): Promise<Map<string, TransactionRow>> {
    const { answer } = await request('GET', ofBook('deleted'))
    return new Map(answer.data.map((row: TransactionRow) => [thingOf(row), row]))
  }

  async function restore() {
    const bin = await readBin()
    const [things, expected] = [[...bin.keys()], [...book().deleted.keys()]]
    if (things.sort().join() !== expected.sort().join()) {
      throw new Error(`The recycle bin holds ${things.join()} and should hold ${expected.join()}.`)
    }
    if (!things.length) return
    const wanted = chance.happens(0.2) ? things : [chance.pick(things)]
    const way = wanted === things ? 'restore-all' : `restore/${bin.get(wanted[0]!)!.id}`
    await request('POST', ofBook(way))
    const left = await readBin()
    for (const thing of wanted) {
      if (!left.has(thing)) book().book(thing, book().deleted.get(thing)!)
      // A debt that was settled again stays settled once.
      else if (!left.get(thing)!.business_kind!.startsWith('SETTLEMENT')) {
        throw new Error(`${thing} does not come back.`)
      }
    }
  }

  async function migrate() {
    const { entries, labels } = book()
    const field = chance.pick(['category', 'account'] as const)
    // Those that are in use: all of these are categories of expenses.
    const used = new Set([...entries.values()].map((entry) => entry[field]).filter((id) => labels.has(id)))
    const [from, to] = [chance.pick([...used]), chance.pick([...used])]
    if (!from || !to || from === to) return
    await request('POST', ofBook('batch-migrate'), {
      [`source_${field}_id`]: from,
      [`target_${field}_id`]: to,
    })
    for (const [thing, entry] of entries) {
      const moved = field === 'category' ? moveCategory(entry, from, to) : moveAccount(entry, from, to)
      if (moved) book().book(thing, moved)
    }
  }

  /** Pressed twice, since the first answer may be lost. */
  async function settle() {
    const month = chance.pick(MONTHS)
    const [transfer] = (await household.settlement(sharedBook(), month)).settlement_transfers
    if (!transfer) return
    const { from_user_id, to_user_id, amount } = transfer
    const accounts = [...book().labels].flatMap(([id, { kind }]) => (kind === 'account' ? id : []))
    const [from_account_id, to_account_id] = [accounts.at(0), accounts.at(-1)].map((id) =>
      chance.happens(0.5) ? id : undefined,
    )
    if (from_account_id && from_account_id === to_account_id) return
    const settled = { month, from_user_id, to_user_id, amount, notes: '结清', from_account_id, to_account_id }
    const statuses = []
    for (let press = 0; press < 2; press++) {
      statuses.push((await request('POST', `/api/books/${sharedBook()}/settle`, settled)).status)
    }
    if (statuses.join() !== '200,409') throw new Error(`To settle twice is answered with ${statuses.join()}.`)

    const { rows } = (await household.ask('/api/sync/bootstrap', sharedBook())).body
    const news = [...readEntries(rows)].filter(([thing]) => !book().versions.has(thing))
    if (news.length !== 1) throw new Error(`One thing was settled, and ${news.length} are new.`)
    const [thing, entry] = news[0]!
    book().authors.set(thing, owner.user.id)
    book().book(thing, entry)
  }

  return { restore, migrate, settle }
}

const moveCategory = (entry: Entry, from: string, to: string) =>
  entry.category === from ? { ...entry, category: to } : undefined

/** A transfer between the two accounts would lose its other side. */
function moveAccount(entry: Entry, from: string, to: string): Entry | undefined {
  const sides = [entry.account, entry.to]
  if (!sides.includes(from) || sides.includes(to)) return undefined
  const [account, other] = sides.map((side) => (side === from ? to : side))
  return { ...entry, account: account!, ...(entry.to && { to: other }) }
}
