import { MINUTE } from './clock'
import { createDeeds } from './deeds'
import type { Device } from './browser'
import { openHousehold, type Tab } from './household'
import type { PageStarter } from './load-page'
import { createBook, createModel, moneyOf } from './model'
import { moneyOn, compare, entriesOn, labelsOn, readEntries, readLabels } from './screen'
import type { Reply, Request } from './server'
import { createWorld } from './world'

const STEPS = 250

export async function simulate(seed: number, startPage: PageStarter) {
  const world = createWorld(seed)
  const { chance, clock, note } = world
  const model = createModel()
  const household = await openHousehold(world, startPage, witness)
  const { books, devices, line, tabs } = household
  try {
    for (const book of books) {
      const [categories, accounts] = [
        await household.ask('/api/categories', book),
        await household.ask('/api/accounts', book),
      ]
      model.books.set(
        book,
        createBook([...readLabels('category', categories.body), ...readLabels('account', accounts.body)]),
      )
    }
    const deeds = createDeeds(world, household, model)
    const happenings: Record<string, [number, (tab: Tab) => unknown]> = {
      record: [24, deeds.record],
      edit: [20, deeds.edit],
      remove: [7, deeds.remove],
      transfer: [8, deeds.transfer],
      count: [8, deeds.count],
      runPlan: [3, deeds.runPlan],
      addLabel: [2, deeds.addLabel],
      rename: [3, deeds.rename],
      arrange: [2, deeds.arrange],
      dropLabel: [2, deeds.dropLabel],
      switchBook: [6, turnTo],
      changeLine: [6, ({ device }) => household.setOnline(device, !device.isOnline)],
      crash: [4, crash],
      crashWhileSaving: [4, deeds.crashWhileSaving],
      newDevice: [0.4, () => (devices.length < 3 ? household.join('tablet') : undefined)],
      putAway: [3, ({ browser }) => browser.putAway(chance.happens(0.5))],
      giveUp: [8, giveUp],
      signInAgain: [1, (tab) => household.signInAgain(tab)],
      duplicate: [2, (tab) => (tabs(tab.device).length < 2 ? household.duplicate(tab) : undefined)],
      restartServer: [1, household.restartServer],
      syncNow: [4, ({ app }) => void app.syncNow()],
      decide: [3, decide],
      lookAtMonth: [4, ({ app }) => void app.loadMonthBill(`2027-0${chance.between(1, 3)}`).catch(() => {})],
      lookAtAssets: [8, ({ app }) => void app.ensureFinancialProjection()],
      look: [4, look],
    }
    const weights = Object.fromEntries(Object.entries(happenings).map(([name, [weight]]) => [name, weight]))

    line.isBad = true
    for (let step = 0; step < STEPS; step++) {
      await clock.pass(chance.pick([50, 50, 300, 2_000, 5_000, 20_000, 70_000]))
      await happenings[chance.weigh(weights)]![1](chance.pick(tabs()))
    }

    note('world', 'is well again')
    line.isBad = false
    for (const device of devices) household.setOnline(device, true)
    for (const { browser } of tabs()) browser.putAway(false)
    await clock.pass(3 * MINUTE)
    for (let round = 0; round < 10; round++) {
      for (const device of devices) {
        const [tab] = tabs(device) as [Tab]
        for (const book of books) {
          await clock.wait(tab.app.switchBook(book))
          await clock.pass(1 * MINUTE)
          await decide(tab)
          await clock.wait(tab.app.syncNow())
        }
      }
      if (!devices.some((device) => model.open(device.name).length)) break
    }
    for (const tab of tabs()) {
      for (const book of books) {
        await clock.wait(tab.app.switchBook(book))
        await clock.pass(1 * MINUTE)
        await clock.wait(tab.app.ensureFinancialProjection())
        await clock.pass(1 * MINUTE)
        if (!(await look(tab))) {
          for (const event of tab.app.listOutbox())
            note(
              tab.device.name,
              'OUTBOX',
              event.book_id,
              event.sync_id,
              event.local_seq,
              event.state,
              event.entity_type,
              event.action,
              event.payload.id,
              event.dispatch ?? 'idle',
              event.payload,
            )
          for (const group of await clock.wait(tab.app.loadConflictGroups(book))) note('GROUP', group)
          throw new Error(
            `The chip says ${tab.app.chipText()}. ${tab.app.getFinancialProjection().reason} ${tab.app.listOutbox().length}`,
          )
        }
      }
    }
    for (const device of devices)
      if (model.open(device.name).length)
        throw new Error('open deeds ' + JSON.stringify(model.open(device.name)))
    return world.story
  } catch (error) {
    throw Object.assign(error as Error, { story: world.story })
  } finally {
    world.end()
    await household.close()
  }

  async function turnTo({ app, device }: Tab) {
    const book = chance.pick(books)
    note(device.name, 'turns to', book)
    await clock.wait(app.switchBook(book))
  }

  /** Gives up what was sent a while ago without an answer. */
  async function giveUp({ app, device }: Tab) {
    const stale = app.listStaleDispatches()
    if (!stale.length) return
    note(
      device.name,
      'gives up',
      stale.map(({ sync_id }) => sync_id),
    )
    await clock.wait(app.cancelPendingMutations(stale.map(({ sync_id }) => sync_id)).catch(() => {}))
  }

  async function crash(tab: Tab) {
    void tab.app.syncNow()
    await household.crash(tab)
    if (!tabs(tab.device).length) await household.open(tab.device, tab.browser.session)
  }

  /** Whoever reads that all is synced may rely on it. */
  async function look({ app, device }: Tab): Promise<boolean> {
    const id = app.getActiveBookId()
    const { headers } = await household.ask('/api/categories', id)
    if (app.chipText() !== '已同步' || app.getSyncCursor() !== Number(headers['x-coinquill-metadata-seq']))
      return false
    const book = model.books.get(id)!
    compare(`${device.name}, records`, entriesOn(app), book.entries)
    compare(`${device.name}, labels`, labelsOn(app), book.labels)
    const balances = moneyOn(app)
    if (balances)
      compare(
        `${device.name}, balances`,
        new Map([...balances].map(([k, v]) => [k, v.balance])),
        book.balances(),
      )
    return Boolean(balances)
  }

  async function decide({ device, app }: Tab) {
    const book = app.getActiveBookId()
    for (;;) {
      const group = (await clock.wait(app.loadConflictGroups(book))).find(({ can_resolve }) => can_resolve)
      if (!group) return
      try {
        const snapshot = await clock.wait(app.fetchRecoverySnapshot(book, group.entity_ids))
        const thing =
          group.entity_type === 'account_adjust'
            ? moneyOf(group.entity_id)
            : (group.batch_id ?? group.entity_id)
        const server = readEntries(snapshot.transactions.filter((row) => !row.is_deleted)).get(thing)
        const wants =
          group.entity_type === 'transaction' && chance.happens(0.6) ? 'RESUBMIT_LOCAL' : 'ADOPT_SERVER'
        note(device.name, 'decides', wants, group.key)
        const plan = await clock.wait(
          app.prepareConflictPlan(group.key, snapshot, wants).catch((error) => {
            note(device.name, error.message)
            return app.prepareConflictPlan(group.key, snapshot, 'ADOPT_SERVER')
          }),
        )
        await clock.wait(app.applyConflictPlan(plan))
        if (plan.decision === 'RESUBMIT_LOCAL') model.insisted(device.name, book, thing, server!)
        else for (const id of [thing, ...group.entity_ids]) model.yielded(device.name, book, id)
      } catch (error) {
        note(device.name, 'could not decide', error)
        if (line.isBad) return
        throw error
      }
    }
  }

  function witness(device: Device, { path, body }: Request, reply: Reply) {
    if (path.startsWith('/api/sync/cancel-mutations')) {
      for (const { sync_id } of JSON.parse(body!).events) model.calledOff(sync_id)
    }
    if (!path.startsWith('/api/sync/batch-push')) return
    const { events } = JSON.parse(body!)
    const { data } = JSON.parse(reply.body)
    for (const { sync_id, payload, entity_type, action } of events) {
      const thing =
        entity_type === 'account_adjust' ? moneyOf(payload.account_id) : payload.batch_id || payload.id
      const expected = model.arrived(device.name, payload.book_id, thing, sync_id)
      const refusal = data.rejected.find((rejected: any) => rejected.sync_id === sync_id)
      note(
        'server',
        'from',
        device.name,
        sync_id,
        action,
        entity_type,
        thing,
        payload.notes ?? '',
        payload.version ?? '',
        refusal ?? 'booked',
      )
      if ((expected === 'refused') !== Boolean(refusal))
        throw new Error(`expected ${expected}, got ${JSON.stringify(refusal)} for ${thing}`)
    }
  }
}
