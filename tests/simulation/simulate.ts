import { isDeepStrictEqual } from 'node:util'
import { createDevice, openWindow, type Browser, type Device } from './browser'
import { createDeeds, type Person } from './deeds'
import { openLine } from './line'
import type { PageStarter } from './load-page'
import { MINUTE } from './clock'
import { createModel, readEntries } from './model'
import { openServer, type Reply, type Request } from './server'
import { createWorld } from './world'

const STEPS = 250

const HAPPENINGS = {
  record: 26,
  edit: 20,
  remove: 7,
  transfer: 8,
  count: 4,
  switchBook: 6,
  changeLine: 6,
  crash: 6,
  decide: 4,
  syncNow: 4,
}

export async function simulate(seed: number, startPage: PageStarter) {
  const world = createWorld(seed)
  const { chance, clock, note } = world
  const server = openServer()
  const model = createModel()
  try {
    const line = openLine(world, server, witness)
    const phone = { phone: '13800138000', password: 'correct horse' }
    const registered = await server.answer({ method: 'POST', path: '/api/auth/register', headers: { 'content-type': 'application/json' }, body: JSON.stringify(phone) })
    const login = JSON.parse(registered.body)

    const devices = ['phone', 'laptop'].map(createDevice)
    const people = new Map<Device, Person & { browser: Browser }>()
    for (const device of devices) {
      const person = await open(device, new Map())
      await clock.wait(person.app.completeLogin(login))
      if (device === devices[0]) await clock.wait(person.app.createBook('旅行'))
      await clock.wait(person.app.loadBookList())
      for (const { id } of person.app.getCachedBooks()) {
        await clock.wait(person.app.switchBook(id))
        await clock.wait(person.app.refreshEntryMetadata('categories'))
        await clock.wait(person.app.refreshEntryMetadata('accounts'))
        await clock.wait(person.app.syncNow())
      }
    }
    const books = people.get(devices[0]!)!.app.getCachedBooks().map(({ id }) => id)
    for (const book of books) {
      const accounts = await ask('/api/accounts', book)
      model.openBook(book, accounts.map((account: any) => account.id))
    }
    const deeds = createDeeds(world, model)

    line.isBad = true
    for (let step = 0; step < STEPS; step++) {
      await clock.pass(chance.pick([0, 0, 300, 2_000, 5_000, 20_000, 70_000]))
      const person = people.get(chance.pick(devices))!
      const what = chance.weigh(HAPPENINGS)
      if (what in deeds) {
        await deeds[what as keyof typeof deeds](person)
      } else if (what === 'switchBook') {
        const book = chance.pick(books)
        note(person.device.name, 'turns to', book)
        await clock.wait(person.app.switchBook(book))
      } else if (what === 'changeLine') {
        setOnline(person, !person.device.isOnline)
      } else if (what === 'crash') {
        void person.app.syncNow()
        for (let turns = chance.between(0, 200); turns > 0; turns--) await world.turn()
        note(person.device.name, 'crashes')
        person.browser.close()
        await open(person.device, person.browser.session)
      } else if (what === 'decide') {
        // later
      } else if (what === 'syncNow') {
        void person.app.syncNow()
      }
    }

    note('world', 'is well again')
    line.isBad = false
    for (const person of people.values()) setOnline(person, true)
    await clock.pass(3 * MINUTE)
    for (let round = 0; round < 10; round++) {
      for (const person of people.values()) {
        for (const book of books) {
          await clock.wait(person.app.switchBook(book))
          await clock.pass(1 * MINUTE)
          await clock.wait(person.app.syncNow())
          await decideAll(person, book)
          await clock.wait(person.app.syncNow())
        }
      }
      if (![...people.values()].some((person) => model.waits(person.device.name) || person.app.listOutbox().length)) break
    }
    for (const person of people.values()) {
      for (const book of books) {
        await clock.wait(person.app.switchBook(book))
        await clock.pass(1 * MINUTE)
        compare(`${person.device.name} ${book}`, readEntries(person.app.listBookRows()), model.entries(book))
        await clock.wait(person.app.refreshFinancialCheckpoint())
        const { value, reason } = person.app.getFinancialProjection()
        if (!value) throw new Error(`${person.device.name} shows no balances: ${reason}`)
        const balances = new Map(value.accounts.map((account) => [account.id, Number(account.current_balance_minor)]))
        compare(`${person.device.name} balances`, balances, model.balances(book))
        if (person.app.chipText() !== '已同步') {
          for (const id of books) for (const group of await clock.wait(person.app.loadConflictGroups(id).catch(()=>[]))) note('GROUP', group)
          throw new Error(`chip says ${person.app.chipText()}`)
        }
      }
    }

    return world.story

    async function open(device: Device, session: Map<string, string>) {
      const browser = openWindow(world, device, line.send, session)
      const app = browser.start(startPage)
      app.installRepository()
      app.installLink()
      app.migrateStoredToken()
      await clock.wait(app.ensureRepositoryReady())
      app.startSyncEngine()
      const person = { device, app, browser }
      people.set(device, person)
      return person
    }

    async function ask(path: string, book: string) {
      const reply = await server.answer({ method: 'GET', path: `${path}?book_id=${book}`, headers: { authorization: `Bearer ${login.token}` } })
      return JSON.parse(reply.body)
    }
  } catch (error) {
    throw Object.assign(error as Error, { story: world.story })
  } finally {
    world.end()
    await server.remove()
  }

  function setOnline(person: Person & { browser: Browser }, online: boolean) {
    person.device.isOnline = online
    note(person.device.name, online ? 'online' : 'offline')
    for (const page of person.device.pages) page.later(() => page.window.dispatchEvent(new Event(online ? 'online' : 'offline')))
  }

  async function decideAll({ device, app }: Person, book: string) {
    for (;;) {
      const group = (await clock.wait(app.loadConflictGroups(book))).find(({ can_resolve }) => can_resolve)
      if (!group) return
      const snapshot = await clock.wait(app.fetchRecoverySnapshot(book, group.entity_ids))
      const thing = group.batch_id ?? group.entity_id
      const server = readEntries(snapshot.transactions.filter((row) => !row.is_deleted)).get(thing)
      const wants = group.entity_type === 'transaction' && chance.happens(0.6) ? 'RESUBMIT_LOCAL' : 'ADOPT_SERVER'
      note(device.name, 'decides', wants, group.key)
      const plan = await clock.wait(
        app.prepareConflictPlan(group.key, snapshot, wants).catch((error) => {
          note(device.name, error.message)
          return app.prepareConflictPlan(group.key, snapshot, 'ADOPT_SERVER')
        }),
      )
      await clock.wait(app.applyConflictPlan(plan))
      if (plan.decision === 'RESUBMIT_LOCAL') model.insisted(device.name, book, thing, server!)
      else model.yielded(device.name, book, thing)
    }
  }

  function witness(device: Device, { path, body }: Request, reply: Reply) {
    if (!path.startsWith('/api/sync/batch-push')) return
    const { events } = JSON.parse(body!)
    const { data } = JSON.parse(reply.body)
    for (const { sync_id, payload, entity_type, action } of events) {
      const thing = entity_type === 'account_adjust' ? payload.account_id : payload.batch_id || payload.id
      const expected = model.arrived(device.name, payload.book_id, thing, sync_id)
      const refusal = data.rejected.find((rejected: any) => rejected.sync_id === sync_id)
      note('server', action, thing, payload.notes, payload.version, refusal ?? 'booked')
      if ((expected === 'refused') !== Boolean(refusal)) throw new Error(`expected ${expected}, got ${JSON.stringify(refusal)} for ${thing}`)
    }
  }

  function compare(what: string, found: Map<string, unknown>, expected: Map<string, unknown>) {
    for (const thing of new Set([...found.keys(), ...expected.keys()])) {
      const [a, b] = [found.get(thing), expected.get(thing)]
      if (!isDeepStrictEqual(a, b)) throw new Error(`${what}: ${thing} is ${JSON.stringify(a)}, expected ${JSON.stringify(b)}`)
    }
  }
}
