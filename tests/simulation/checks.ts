import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { Book } from './book'
import type { Page } from './device'
import type { Application } from './load-page'
import type { Household } from './household'
import type { Model } from './model'
import { budgetsIn, entriesOn, labelsOn, moneyOn, readEntries, readLabels, thingOf } from './screen'
import { sentOf } from './witness'

export const MONTHS = ['2027-01', '2027-02', '2027-03']
const SYNCED = '已同步'
const KEPT_OF_LEFT_BOOKS = /"key":"(recovery_receipt|offline-claim|offline-claim-event|past):/

export function createChecks(household: Household, model: Model) {
  const read = new Set<string>()

  /** Whoever reads that all is synced may rely on it. Gives false when the page does not say so, or can't know. */
  async function checkScreen({ app, device }: Page): Promise<boolean> {
    const id = app.getActiveBookId()
    if (household.isDeleted(id)) return false
    const { headers } = await household.ask('/api/categories', id)
    const isNew = app.getSyncCursor() === Number(headers['x-coinquill-metadata-seq'])
    if (app.chipText() !== SYNCED || !isNew) return false
    const book = model.books.get(id)!
    compare(`a record on the ${device.name}`, entriesOn(app), book.entries)
    checkAuthors(app.listBookRows(), book)
    compare(`a label on the ${device.name}`, labelsOn(app), book.labels)
    compareBudgets(app, book)
    checkRights({ app, device })
    const money = moneyOn(app)
    if (money) compare(`the balance on the ${device.name}`, balancesOf(money), book.balances())
    return money !== undefined
  }

  /** Whoever has heard all that happened in a book knows what they may do there. */
  function checkRights({ app, device }: Pick<Page, 'app' | 'device'>) {
    const rights = household.rightsOf(device.owner, app.getActiveBookId())!
    for (const right of ['add', 'edit', 'delete'] as const) {
      if (!app.refusalTo(right) === rights[right]) continue
      throw new Error(`The ${device.name} is wrong about the right to ${right}.`)
    }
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
    await checkBudgets(id, book)
  }

  async function checkBudgets(id: string, book: Book) {
    for (const month of MONTHS) {
      const question = `period_type=MONTH&year=2027&month=${Number(month.slice(-2))}&book_id=${id}`
      const { body } = await household.get(`/api/budgets/summary?${question}`, id)
      compare(`a budget of ${month} on the server`, budgetsIn(JSON.parse(body)), book.budgetsOf(month))
    }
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
    const ways = household.isShared() ? ['REFUSED'] : ['REFUSED', 'LEFT']
    const lost: string[] = []
    for (const device of [...household.devices, ...household.strayDevices]) {
      if (device.owner !== household.guest) continue
      const isStray = household.strayDevices.includes(device)
      const { app } = [...device.pages][0]!
      const pictures = await app.withSessionStore(app.allAttachments)
      const isLost = (status: string) => (isStray ? status !== 'READY' : ways.includes(status))
      lost.push(...pictures.filter(({ status }) => isLost(status)).map(({ digest }) => digest))
    }
    return lost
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
    for (const { id, events = [] } of archive) {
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

/** A new order is one change of several, and waits with the change of any of them. */
const thingsIn = (event: OutboxEvent) => {
  const { orders } = event.payload as { orders?: { id: string }[] }
  return [sentOf(event).thing, ...(orders ?? []).map(({ id }) => id)]
}

/** Of what was done on a device, in whatever book, only that stays for which somebody has to decide something. */
export function checkSent({ app, device }: Page) {
  const { unknownCount, pendingCount } = app.useSyncStatus()
  const outbox = app.listOutbox()
  const refused = outbox.filter(({ state }) => state === 'REJECTED')
  const things = refused.flatMap(thingsIn)
  const unknown = refused.filter(({ action }) => action === 'CREATE').flatMap(thingsIn)
  // A counted balance waits with whatever was refused before it.
  const isHeldUp = (event: OutboxEvent) => {
    const { category_id, account_id, transfer }: Partial<TransactionPayload> = event.payload
    const named = [category_id, account_id, transfer?.account_id]
    return (
      event.entity_type === 'account_adjust' ||
      thingsIn(event).some((thing) => things.includes(thing)) ||
      unknown.some((id) => named.includes(id))
    )
  }
  const left = outbox.filter((event) => !refused.includes(event) && !(refused.length && isHeldUp(event)))
  if (!unknownCount.value && !pendingCount.value && !left.length) return
  throw new Error(`The ${device.name} has not sent everything, or has no answer: ${JSON.stringify(left)}`)
}

/**
 * Of a book that its owner has left, a device keeps the archive, with its receipts and pictures, and up to when the server
 * had these.
 */
export async function checkGone({ app, device }: Page, book: string) {
  const stored = await app.withSessionStore(app.recoverySnapshot)
  const { recovery_archive: _, local_attachments: __, ...ledger } = stored
  const kept = Object.values(ledger)
    .flat()
    .map((record) => JSON.stringify(record))
  const left = kept.find((record) => record.includes(book) && !KEPT_OF_LEFT_BOOKS.test(record))
  if (left) throw new Error(`The ${device.name} still holds ${left} of a book that is left.`)
}

/** As far as the device can tell by itself. */
function compareBudgets(app: Application, book: Book) {
  for (const month of MONTHS) {
    const summary = app.getLocalBudgetSummary('MONTH', 2027, Number(month.slice(-2)))
    if (summary?.coverage.source === 'local')
      compare(`a budget of ${month}`, budgetsIn(summary), book.budgetsOf(month))
  }
}

const balancesOf = (money: NonNullable<ReturnType<typeof moneyOn>>) =>
  new Map([...money].map(([account, { balance }]) => [account, balance]))

/** Names the first thing in which two states differ. */
export function compare(what: string, found: Map<string, unknown>, expected: Map<string, unknown>) {
  for (const thing of new Set([...expected.keys(), ...found.keys()])) {
    const [is, should] = [found.get(thing), expected.get(thing)]
    if (isDeepStrictEqual(is, should)) continue
    throw new Error(`${thing}, ${what}, is ${JSON.stringify(is)} and should be ${JSON.stringify(should)}.`)
  }
}
