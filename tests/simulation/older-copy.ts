import type { TransactionRow } from '@/ledger/types'
import { compare } from './checks'
import { MINUTE } from './clock'
import type { Device, Page } from './device'
import type { Household } from './household'
import type { Model } from './model'
import { entriesOn, labelsOn, moneyOn, readEntries, readLabels, thingOf } from './screen'
import type { World } from './world'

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
    const lost = await readServer()
    model.isOver = true
    const wasShared = household.isShared()
    await household.goBackTo(copy)
    if (wasShared) await household.inviteAgain()
    const held = new Map(books.map((book) => [book, heldThings(book, lost.get(book)!)]))
    await signInAgain()
    await comeToRest()
    for (const book of books) {
      await checkNothingIsMissing(book, held.get(book)!)
      for (const device of devices) {
        if (household.booksOf(device).includes(book)) await checkDevice(device, book)
      }
    }
  }

  async function readServer() {
    const found = new Map<string, Set<string>>()
    for (const book of books) {
      const { rows } = (await household.ask('/api/sync/bootstrap', book)).body
      found.set(book, new Set(rows.map(thingOf)))
    }
    return found
  }

  /** What the server had and a device still holds whose owner may bring it back, with what was to be recorded. */
  function heldThings(book: string, lost: Set<string>): Set<string> {
    const held = new Set<string>()
    for (const device of devices) {
      const may = household.rightsOf(device.owner, book)
      const { app } = [...device.pages][0]!
      if (!may?.add || !may.edit) continue
      for (const row of app.listBookRows(book)) if (lost.has(thingOf(row))) held.add(thingOf(row))
    }
    for (const device of devices) {
      const events = [...device.pages][0]!.app.listOutbox()
      for (const { action, payload } of events) {
        if (action === 'DELETE') held.delete(thingOf(payload as TransactionRow))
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
    for (const device of devices) {
      const [page, ...others] = device.pages
      for (const other of others) other.close()
      story.tell(device.name, 'signs in again')
      await household.signIn(page!)
    }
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

  async function checkNothingIsMissing(book: string, held: Set<string>) {
    const present = (await readServer()).get(book)!
    const missing = [...held].find((thing) => !present.has(thing) && !model.givenUp.has(thing))
    if (missing) throw new Error(`The server lacks ${missing}, which a device had held.`)
  }

  async function checkDevice({ name, pages }: Device, book: string) {
    const { app } = [...pages][0]!
    await clock.wait(app.switchBook(book))
    await clock.pass(2 * MINUTE)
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
    if (app.chipText() !== '已同步') throw new Error(`The ${name} says "${app.chipText()}" when all is done.`)
  }
}

const authorsOf = (rows: TransactionRow[]) => new Map(rows.map((row) => [row.id, row.creator_id]))
