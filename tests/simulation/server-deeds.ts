import { billFile, FILE_NAMES } from './bills'
import { MONTHS } from './checks'
import type { Page } from './device'
import { inYuan, SETTLED, type Ideas } from './ideas'
import type { Application } from './load-page'
import type { Model } from './model'
import { entriesOn, hasLists } from './screen'
import type { World } from './world'

/** What people have the server do. They go on with other things meanwhile, and so does everybody else. */
export function createServerDeeds({ chance, story }: World, ideas: Ideas, model: Model) {
  /** Whoever reads why it was not done, or has no answer, may try again some day. */
  const asking = (ask: (app: Application, page: Page) => Promise<unknown>) => (page: Page) => {
    const { app, device, later } = page
    if (!hasLists(app)) return
    later(() =>
      ask(app, page).catch((error) => {
        if (!(error instanceof app.Failure)) throw error
        story.tell(device.name, 'reads', error)
      }),
    )
  }

  /** The server hears before what was done on the device until then. */
  async function sending({ device, app }: Page, request: () => Promise<unknown>) {
    const unsent = () => model.unsent(device.name, app.getActiveBookId())
    const before = unsent()
    await request()
    const left = unsent().find((deed) => before.includes(deed))
    if (left && !model.isOver)
      throw new Error(`The ${device.name} has still to send ${JSON.stringify(left)}.`)
  }

  async function restore(app: Application) {
    const { data: rows } = await app.fetchDeletedTransactions()
    if (!rows.length) return
    if (chance.happens(0.2)) return app.restoreAllTransactions()
    const settled = rows.find(({ notes }) => notes?.startsWith(SETTLED))
    if (!settled) return app.restoreTransaction(chance.pick(rows).id)
    // Often the same debt was settled in another way meanwhile.
    if (chance.happens(0.7)) await settle(app)
    return app.restoreTransaction(settled.id)
  }

  /** Moves the records of one category or account to another. */
  async function migrate(app: Application, page: Page) {
    const field = chance.pick(['category', 'account'] as const)
    const rows: { id: string }[] =
      field === 'category' ? app.getCachedCategories('EXPENSE') : app.getCachedAccounts()
    const used = new Set([...entriesOn(app).values()].map((entry) => entry[field]))
    const [from, to] = [chance.pick(rows.filter(({ id }) => used.has(id))), chance.pick(rows)]
    if (!from || from === to) return
    const migration =
      field === 'category'
        ? { source_category_id: from.id, target_category_id: to!.id }
        : { source_account_id: from.id, target_account_id: to!.id }
    await sending(page, () => app.batchMigrateTransactions(migration))
  }

  async function settle(app: Application) {
    const book = app.getActiveBookId()
    const month = MONTHS[0]!
    const { settlement_transfers } = await app.fetchBookSettlement(book, month)
    const [transfer] = settlement_transfers
    if (!transfer) return
    const { from_user_id, to_user_id, amount } = transfer
    const accounts = app.getCachedAccounts().map(({ id }) => id)
    const [from_account_id, to_account_id] = [accounts.at(0), accounts.at(-1)].map((id) =>
      chance.happens(0.5) ? id : undefined,
    )
    const notes = SETTLED + ideas.newNotes()
    const debt = { month, from_user_id, to_user_id, amount, notes, from_account_id, to_account_id }
    await insist(app, () => app.settleBook(book, debt))
  }

  const importBills = (app: Application, page: Page) =>
    sending(page, () => app.uploadCsvImport(billFile(chance.pick(FILE_NAMES))))

  /** Tells the assistant what was spent, and corrects what it has understood. */
  async function tellAssistant(app: Application) {
    const draft = await app.createTextDraft(app.getActiveBookId(), '早餐8元，打车20元', 'rules')
    const items = draft.result!.items.map(({ candidate_id }) => ({
      candidate_id,
      amount: inYuan(ideas.newAmount()),
      notes: ideas.newNotes(),
      occurred_at_local: `${ideas.someDay()} ${ideas.someTime()}`,
    }))
    await insist(app, () => app.commitTextDraft(draft.draft_group_id, draft.version, items))
  }

  async function planBudget(app: Application) {
    const category = chance.pick(app.getCachedCategories('EXPENSE').slice(0, 3))
    const budget = {
      period_type: 'MONTH' as const,
      year: 2027,
      month: chance.between(1, MONTHS.length),
      category_id: chance.pick([null, category.id]),
    }
    const amount = inYuan(ideas.newAmount())
    const addition = { ...budget, delta: amount, reason: ideas.newNotes() }
    if (chance.happens(0.5)) await app.setBudget({ ...budget, amount })
    else await insist(app, () => app.adjustBudget(addition))
  }

  return {
    restore: asking(restore),
    migrate: asking(migrate),
    settle: asking(settle),
    clear: asking(clear),
    importBills: asking(importBills),
    tellAssistant: asking(tellAssistant),
    planBudget: asking(planBudget),
  }
}

/** Whoever has no answer presses again, as long as they have the same book open with the same login. */
async function insist(app: Application, press: () => Promise<unknown>) {
  const identity = app.captureIdentity()
  await press().catch((error) => {
    if (!app.isIdentityCurrent(identity)) throw error
    return press()
  })
}

const clear = (app: Application, { device }: Page) =>
  app.clearRecords(device.owner.password, device.owner.phone)
