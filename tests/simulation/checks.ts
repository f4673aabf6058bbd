import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { Page } from './device'
import type { Household } from './household'
import type { Witness } from './line'
import type { Memberships } from './membership'
import { moneyIn, type Book, type Model, type Sent } from './model'
import { entriesOn, labelsOn, moneyOn, readEntries, readLabels, thingOf } from './screen'
import type { Reply } from './server'
import type { World } from './world'

export const MONTHS = ['2027-01', '2027-02', '2027-03']
const SYNCED = '已同步'

/** Compares what the server answers with what the model expects, and with what its reader may know. */
export const watchReplies =
  ({ story }: World, model: Model, { rightsOf }: Memberships): Witness =>
  (device, { path, body }, reply) => {
    // It was still on its way when its sender signed out.
    if (reply.status === 401) return
    for (const [id, book] of model.books) {
      if (!rightsOf(device.owner, id)) checkSecret(book, `${device.owner.name} asks for ${path}`, reply)
    }
    if (reply.status !== 200) return
    const { events = [] } = typeof body === 'string' ? JSON.parse(body) : {}
    if (path.startsWith('/api/sync/cancel-mutations')) {
      for (const { sync_id } of events) model.calledOff(sync_id)
    }
    if (!path.startsWith('/api/sync/batch-push')) return
    const { rejected } = JSON.parse(reply.body).data
    for (const event of events) {
      const sent = sentOf(event)
      const { book, thing, syncId } = sent
      const refusal = rejected.find((other: { sync_id: string }) => other.sync_id === syncId)
      const answer = refusal ? `refuses (${refusal.message})` : 'books'
      story.tell('server', answer, device.name, event.action, thing, syncId)
      const expected = model.arrived(device, sent, rightsOf(device.owner, book))
      const verdict = refusal ? (refusal.code === 'BOOK_LEFT' ? 'left' : 'refused') : 'booked'
      if (expected !== verdict) throw new Error(`${thing} should be ${expected}.`)
    }
  }

/** Nothing of a book reaches those who are not in it. */
function checkSecret({ versions, labels }: Book, what: string, { body }: Reply) {
  const told = [...versions.keys(), ...labels.keys()].find((thing) => body.includes(thing))
  if (told) throw new Error(`When ${what}, the answer tells of ${told}.`)
}

export function sentOf({ sync_id, entity_type, payload }: OutboxEvent): Sent {
  const isCount = entity_type === 'account_adjust'
  const thing = isCount ? moneyIn(payload.account_id) : (payload as TransactionRow).batch_id || payload.id
  return { book: payload.book_id, thing, syncId: sync_id }
}

export function createChecks(household: Household, model: Model) {
  const read = new Set<string>()

  /** Whoever reads that all is synced may rely on it. Gives false when the page does not say so, or can't know. */
  async function checkScreen({ app, device }: Page): Promise<boolean> {
    const id = app.getActiveBookId()
    const { headers } = await household.ask('/api/categories', id)
    const isNew = app.getSyncCursor() === Number(headers['x-coinquill-metadata-seq'])
    if (app.chipText() !== SYNCED || !isNew) return false
    const book = model.books.get(id)!
    compare(`a record on the ${device.name}`, entriesOn(app), book.entries)
    checkAuthors(app.listBookRows(), book)
    compare(`a label on the ${device.name}`, labelsOn(app), book.labels)
    const money = moneyOn(app)
    if (money) compare(`the balance on the ${device.name}`, balancesOf(money), book.balances())
    return money !== undefined
  }

  /**
   * A change that was refused does not stay on the screen while it waits for somebody's decision. The device may not have
   * heard of the refusal, and asks again only when the account that the change names has been decided about.
   */
  function checkRefused({ app, device }: Page) {
    const id = app.getActiveBookId()
    const waiting = app.listOutbox().filter(({ state }) => state !== 'REJECTED')
    const unheard = waiting.map((event) => sentOf(event).thing)
    const things = model.inQuestion(device.name, id).filter((thing) => !unheard.includes(thing))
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
    checkAuthors(rows, book)
    const lost = await lostPictures()
    for (const { pictures } of book.entries.values()) await checkPictures(id, pictures, lost)
    compare('a label on the server', readLabels(categories, accounts), book.labels)
    compare('the balance on the server', balances, book.balances())
    await checkSettlement(id, book)
  }

  /** Everybody has paid what they recorded. */
  async function checkSettlement(id: string, { entries, authors }: Book) {
    for (const month of MONTHS) {
      const paid = new Map<string, number>()
      for (const [thing, { type, day, amount }] of entries) {
        if (type !== 'EXPENSE' || !day.startsWith(month)) continue
        const author = authors.get(thing)!
        paid.set(author, (paid.get(author) ?? 0) + amount)
      }
      const report = await household.settlement(id, month)
      const shown = report.members.filter(({ actual_paid }) => actual_paid)
      const found = shown.map(({ user_id, actual_paid }) => [user_id, Math.round(actual_paid * 100)] as const)
      compare(`what somebody has paid in ${month}`, new Map(found), paid)
    }
  }

  /**
   * Whoever was removed may have had no time to send a picture after its record, and does so when they are back. Whoever may
   * no longer record can't send it.
   */
  async function lostPictures() {
    const { app } = household.pages().find(({ device }) => device.owner === household.guest)!
    const pictures = await app.withSessionStore(app.allAttachments)
    const isLost = (status: string) => status === 'REFUSED' || (status === 'LEFT' && !household.isShared())
    return pictures.filter(({ status }) => isLost(status)).map(({ digest }) => digest)
  }

  /** The address of a picture tells what is in it. */
  async function checkPictures(id: string, pictures: string, lost: string[]) {
    for (const address of pictures ? JSON.parse(pictures) : []) {
      if (lost.some((digest) => address.includes(digest))) continue
      const { body } = await household.get(address, id)
      const digest = createHash('sha256').update(body).digest('hex')
      if (!address.includes(digest)) throw new Error(`The server lacks the picture ${address}.`)
    }
  }

  /** What a device took along from books that its owner has left. */
  async function readArchive({ app, device }: Page) {
    const archive = await app.withSessionStore((store) => app.recoveryArchive(store))
    for (const { id, events } of archive) {
      if (!id.startsWith('left:') || read.has(id)) continue
      read.add(id)
      model.archived(device, events.map(sentOf))
    }
  }

  return { checkScreen, checkRefused, checkServer, readArchive }
}

/** Each record says who made it. */
function checkAuthors(rows: TransactionRow[], { authors }: Book) {
  for (const row of rows) {
    const [is, should] = [row.creator_id, authors.get(thingOf(row))]
    if (is !== should) throw new Error(`${thingOf(row)} is said to be by ${is}, and is by ${should}.`)
  }
}

/** Of what was done on a device, in whatever book, only that stays for which somebody has to decide something. */
export function checkSent({ app, device }: Page) {
  const { unknownCount, pendingCount } = app.useSyncStatus()
  if (!unknownCount.value && !pendingCount.value) return
  const left = app.listOutbox().filter(({ state }) => state !== 'REJECTED')
  throw new Error(`The ${device.name} has not sent everything, or has no answer: ${JSON.stringify(left)}`)
}

/** Of a book that its owner has left, a device keeps the archive, with its receipts and pictures. */
export async function checkGone({ app, device }: Page, book: string) {
  const stored = await app.withSessionStore(app.recoverySnapshot)
  const { recovery_archive: _, local_attachments: __, ...ledger } = stored
  const kept = Object.values(ledger)
    .flat()
    .map((record) => JSON.stringify(record))
  const left = kept.find((record) => record.includes(book) && !record.includes('recovery_receipt:'))
  if (left) throw new Error(`The ${device.name} still holds ${left} of a book that is left.`)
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
