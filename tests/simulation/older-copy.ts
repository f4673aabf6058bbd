import { receiptAddress } from '@/ledger/receipt-address'
import type { TransactionRow } from '@/ledger/types'
import { compare, MONTHS } from './checks'
import { MINUTE } from './clock'
import type { Device, Page } from './device'
import type { Household } from './household'
import type { Person } from './accounts'
import type { Model } from './model'
import type { Entry } from './book'
import { entriesOn, labelsOn, moneyOn, readEntries, readLabels, thingOf } from './screen'
import type { World } from './world'

type Things = Map<string, Entry>

/** What somebody's device holds, with the version that the server must have at least. */
interface Held {
  owner: Person
  thing: string
  version: number
  /** The line of a file that it came from. Whoever has imported that again has no use for it. */
  source?: string | null
}

const MOST_ROUNDS = 8

/**
 * The second ending: while changes wait, the server's folder is replaced by an older copy. People sign in again, and that is all.
 * Whatever a device still held and nobody has deleted must be there again, and all must agree.
 */
export function createOlderCopy(
  { clock, story }: World,
  household: Household,
  model: Model,
  decide: (page: Page) => Promise<void>,
) {
  const { books, devices, line } = household

  return async function endWith(copy: string) {
    const lost = new Map<string, Things>()
    for (const book of books) lost.set(book, await readServer(book))
    model.isOver = true
    model.givenUp.clear()
    const wasShared = household.isShared()
    await household.goBackTo(copy)
    if (wasShared) await household.inviteAgain()
    const held = new Map(books.map((book) => [book, heldThings(book, lost.get(book)!)]))
    await signInAgain()
    await comeToRest()
    for (const book of books) {
      await checkNothingIsMissing(book, held.get(book)!)
      await checkSettlements(book)
      for (const device of devices) {
        if (!household.booksOf(device).includes(book)) continue
        await checkDevice(device, book)
        await checkPictures(device, book)
      }
    }
  }

  async function readServer(book: string): Promise<Things> {
    return readEntries((await household.ask('/api/sync/bootstrap', book)).body.rows)
  }

  /** What the server had and a device still holds whose owner may bring it back, and what was still to be recorded. */
  function heldThings(book: string, lost: Things): Held[] {
    const held: Held[] = []
    // Another device may have recorded the same, of a plan or of a package, and somebody has deleted it since.
    const wasDeleted = (thing: string) => model.books.get(book)!.versions.has(thing) && !lost.has(thing)
    for (const { owner, pages } of devices) {
      const { app } = [...pages][0]!
      const may = household.rightsOf(owner, book)
      for (const { action, entity_type, payload, state } of app.listOutbox()) {
        if (entity_type !== 'transaction' || payload.book_id !== book) continue
        const thing = thingOf(payload)
        const isNew = action === 'CREATE' && state !== 'REJECTED' && !wasDeleted(thing)
        if (isNew && may?.add) held.push({ owner, thing, version: 1 })
      }
      if (!may?.add) continue
      const rows = app.listBookRows(book).filter((row) => may.edit || row.creator_id === owner.user.id)
      const sources = new Map(rows.map(({ id, source_ref }) => [id, source_ref]))
      for (const [thing, { version }] of readEntries(rows)) {
        // Who may not edit brings back no newer version of what is there.
        const isBookedSo = lost.get(thing)?.version === version
        if (isBookedSo)
          held.push({ owner, thing, version: may.edit ? version : 1, source: sources.get(thing) })
      }
    }
    return held
  }

  async function signInAgain() {
    for (const device of devices) {
      household.setOnline(device, true)
      device.failures = 0
      for (const page of device.pages) page.show()
    }
    await clock.pass(2 * MINUTE)
    for (const device of devices) await household.signInOnce(device)
    await clock.pass(5 * MINUTE)
  }

  async function comeToRest() {
    story.tell('all', 'is well again')
    line.isBad = false
    await clock.pass(5 * MINUTE)
    for (let round = 0; round < MOST_ROUNDS; round++) {
      for (const device of devices) {
        const [page] = device.pages
        await clock.wait(page!.app.refreshBooks())
        for (const book of household.booksOf(device)) {
          await clock.wait(page!.app.switchBook(book))
          await clock.pass(2 * MINUTE)
          await decide(page!)
          await clock.wait(page!.app.syncNow())
        }
      }
    }
  }

  async function checkNothingIsMissing(book: string, held: Held[]) {
    const rows: TransactionRow[] = (await household.ask('/api/sync/bootstrap', book)).body.rows
    const present = readEntries(rows)
    const sources = new Set(rows.map(({ source_ref }) => source_ref))
    for (const { owner, thing, version, source } of held) {
      // Somebody was just leaving the book.
      if (!household.rightsOf(owner, book)) continue
      const found = present.get(thing)?.version ?? 0
      if (!found && source && sources.has(source)) continue
      // A request to clear the book may have been on its way.
      if (found >= version || model.givenUp.has(thing) || household.wasCleared(thing)) continue
      throw new Error(
        `A device had held ${thing} in version ${version}, and the server has version ${found}.`,
      )
    }
  }

  /** No debt that a record has settled is open again. */
  async function checkSettlements(book: string) {
    const rows: TransactionRow[] = (await household.ask('/api/sync/bootstrap', book)).body.rows
    for (const month of MONTHS) {
      const settled = rows.filter(({ settlement }) => settlement?.month === month).length
      const { paid_transfers } = await household.settlement(book, month)
      if (paid_transfers.length === settled) continue
      throw new Error(`Of ${settled} settled debts of ${month} the server knows ${paid_transfers.length}.`)
    }
  }

  /** The server has every picture that a device believes to be there, unless its owner may not bring anything back. */
  async function checkPictures({ name, owner, pages }: Device, book: string) {
    const { app } = [...pages][0]!
    const may = household.rightsOf(owner, book)
    if (!may?.add || !may.edit) return
    for (const { book_id, digest, status } of await app.withSessionStore(app.allAttachments)) {
      if (book_id !== book || status !== 'READY') continue
      const { status: answer } = await household.get(receiptAddress(book, digest), book)
      if (answer === 200) continue
      throw new Error(`For the picture ${digest} of the ${name} the server answers ${answer}.`)
    }
  }

  async function checkDevice({ name, owner, pages }: Device, book: string) {
    const { app } = [...pages][0]!
    await clock.wait(app.switchBook(book))
    await clock.pass(2 * MINUTE)
    // Whoever may not add any more keeps what only their device has of theirs, and the changes that wait with it.
    const refused = Object.keys(app.useSyncStatus().refusals.value)
    const keepsOwn = refused.filter((id) => !household.rightsOf(owner, id)?.add)
    if (keepsOwn.includes(book)) return
    await clock.wait(app.ensureFinancialProjection())
    await clock.pass(1 * MINUTE)

    const { rows } = (await household.ask('/api/sync/bootstrap', book)).body
    const categories = (await household.ask('/api/categories', book)).body
    const accounts: any[] = (await household.ask('/api/accounts', book)).body
    const balances = new Map(accounts.map((account) => [account.id, Number(account.current_balance_minor)]))
    compare(`a record on the ${name}`, entriesOn(app), readEntries(rows))
    compare(`the author on the ${name}`, authorsOf(app.listBookRows()), authorsOf(rows))
    compare(`a label on the ${name}`, labelsOn(app), readLabels(categories, accounts))
    const money = moneyOn(app)
    if (!money) throw new Error(`The ${name} knows no balances: ${app.getFinancialProjection().reason}`)
    compare(
      `the balance on the ${name}`,
      new Map([...money].map(([account, { balance }]) => [account, balance])),
      balances,
    )
    if (!keepsOwn.length && app.chipText() !== '已同步')
      throw new Error(`The ${name} says "${app.chipText()}" when all is done.`)
  }
}

const authorsOf = (rows: TransactionRow[]) => new Map(rows.map((row) => [row.id, row.creator_id]))
