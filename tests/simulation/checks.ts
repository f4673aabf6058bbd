import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { TransactionRow } from '@/ledger/types'
import type { Device, Page } from './device'
import type { Household } from './household'
import { moneyIn, type Model } from './model'
import { entriesOn, labelsOn, moneyOn, readEntries, readLabels, thingOf } from './screen'
import type { Reply, Request } from './server'
import type { World } from './world'

const SYNCED = '已同步'

/** Compares what the server answers with what the model expects. */
export const watchArrivals =
  ({ story }: World, model: Model) =>
  ({ name }: Device, { path, body }: Request, reply: Reply) => {
    // It was still on its way when its sender signed out.
    if (reply.status === 401) return
    const { events = [] } = typeof body === 'string' ? JSON.parse(body) : {}
    if (path.startsWith('/api/sync/cancel-mutations')) {
      for (const { sync_id } of events) model.calledOff(sync_id)
    }
    if (!path.startsWith('/api/sync/batch-push')) return
    const { rejected } = JSON.parse(reply.body).data
    for (const { sync_id, entity_type, action, payload } of events) {
      const isCount = entity_type === 'account_adjust'
      const thing = isCount ? moneyIn(payload.account_id) : payload.batch_id || payload.id
      const refusal = rejected.find((other: { sync_id: string }) => other.sync_id === sync_id)
      story.tell('server', refusal ? `refuses (${refusal.message})` : 'books', name, action, thing, sync_id)
      const expected = model.arrived(name, payload.book_id, thing, sync_id)
      if (expected !== (refusal ? 'refused' : 'booked')) throw new Error(`${thing} should be ${expected}.`)
    }
  }

export function createChecks(household: Household, model: Model) {
  /** Whoever reads that all is synced may rely on it. Gives false when the page does not say so, or can't know. */
  async function checkScreen({ app, device }: Page): Promise<boolean> {
    const id = app.getActiveBookId()
    const { headers } = await household.ask('/api/categories', id)
    const isNew = app.getSyncCursor() === Number(headers['x-coinquill-metadata-seq'])
    if (app.chipText() !== SYNCED || !isNew) return false
    const book = model.books.get(id)!
    compare(`a record on the ${device.name}`, entriesOn(app), book.entries)
    compare(`a label on the ${device.name}`, labelsOn(app), book.labels)
    const money = moneyOn(app)
    if (money) compare(`the balance on the ${device.name}`, balancesOf(money), book.balances())
    return money !== undefined
  }

  /** A change that was refused does not stay on the screen while it waits for somebody's decision. */
  function checkRefused({ app, device }: Page) {
    const id = app.getActiveBookId()
    const things = model.inQuestion(device.name, id)
    const ofThose = <T>(items: Map<string, T>) => new Map(things.map((thing) => [thing, items.get(thing)]))
    const stands = ofThose(model.books.get(id)!.entries)
    compare(`a refused record on the ${device.name}`, ofThose(entriesOn(app)), stands)
  }

  async function checkServer(id: string) {
    const book = model.books.get(id)!
    const rows: TransactionRow[] = (await household.ask('/api/sync/bootstrap', id)).body.rows
    const categories = (await household.ask('/api/categories', id)).body
    const accounts: any[] = (await household.ask('/api/accounts', id)).body
    const balances = new Map(accounts.map((account) => [account.id, Number(account.current_balance_minor)]))
    compare('a record on the server', readEntries(rows), book.entries)
    for (const { pictures } of book.entries.values()) await checkPictures(pictures)
    compare('a label on the server', readLabels(categories, accounts), book.labels)
    compare('the balance on the server', balances, book.balances())
    for (const row of rows) {
      const times = book.versions.get(thingOf(row))
      if (row.version !== times)
        throw new Error(`${thingOf(row)} was booked ${row.version} times, not ${times}.`)
    }
  }

  /** The address of a picture tells what is in it. */
  async function checkPictures(pictures: string) {
    for (const address of pictures ? JSON.parse(pictures) : []) {
      const { body } = await household.get(address)
      const digest = createHash('sha256').update(body).digest('hex')
      if (!address.includes(digest)) throw new Error(`The server lacks the picture ${address}.`)
    }
  }

  return { checkScreen, checkRefused, checkServer }
}

/** Of what was done on a device, in whatever book, only that stays for which somebody has to decide something. */
export function checkSent({ app, device }: Page) {
  const { unknownCount, pendingCount } = app.useSyncStatus()
  if (!unknownCount.value && !pendingCount.value) return
  const left = app.listOutbox().filter(({ state }) => state !== 'REJECTED')
  throw new Error(`The ${device.name} has not sent everything, or has no answer: ${JSON.stringify(left)}`)
}

const balancesOf = (money: NonNullable<ReturnType<typeof moneyOn>>) =>
  new Map([...money].map(([account, { balance }]) => [account, balance]))

/** Names the first thing in which two states differ. */
function compare(what: string, found: Map<string, unknown>, expected: Map<string, unknown>) {
  for (const thing of new Set([...expected.keys(), ...found.keys()])) {
    const [is, should] = [found.get(thing), expected.get(thing)]
    if (isDeepStrictEqual(is, should)) continue
    throw new Error(`${thing}, ${what}, is ${JSON.stringify(is)} and should be ${JSON.stringify(should)}.`)
  }
}
