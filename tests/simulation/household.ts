import { MINUTE } from './clock'
import { createDevice, openPage, type Device, type Page } from './device'
import { openLine, type Witness } from './line'
import type { PageStarter } from './load-page'
import { openServer } from './server'
import type { World } from './world'

/** By how much: hardly, like most, or by hours and days, like one whose battery was empty. */
const WRONG_CLOCKS = [0, 2_000, 3 * MINUTE, 5 * 60 * MINUTE, 40 * 24 * 60 * MINUTE]

export type Household = Awaited<ReturnType<typeof openHousehold>>

/** A server, and a phone and a laptop whose owner keeps two books. */
export async function openHousehold(world: World, startPage: PageStarter, witness: Witness) {
  const { clock, chance, story } = world
  const server = openServer()
  const line = openLine(world, server, witness)
  const devices: Device[] = []
  const login = await register()

  async function register(): Promise<{ token: string; user: { id: string } }> {
    const person = { phone: '13800138000', password: '桂花载酒-2027' }
    const headers = { 'content-type': 'application/json' }
    const body = JSON.stringify(person)
    const reply = await server.answer({ method: 'POST', path: '/api/auth/register', headers, body })
    return JSON.parse(reply!.body)
  }

  /** Each time a new login, since signing out ends the old one. */
  const signIn = ({ app }: Page) =>
    clock.wait(app.completeLogin({ ...login, token: server.signIn(login.user.id) }))

  /** Asks the server itself, past the line. */
  async function get(path: string) {
    const headers = { authorization: `Bearer ${login.token}` }
    return (await server.answer({ method: 'GET', path, headers }))!
  }

  async function ask(path: string, book: string) {
    const { headers, body } = await get(`${path}?book_id=${book}`)
    return { headers, body: JSON.parse(body) }
  }

  /** Starts the application as its entry and its shell do. */
  async function open(device: Device, session = new Map<string, string>()): Promise<Page> {
    const page = openPage(world, startPage, line.send, device, session)
    const { app } = page
    app.installRepository()
    app.installLink()
    app.migrateStoredToken()
    await clock.wait(app.ensureRepositoryReady())
    app.startSyncEngine()
    return page
  }

  /** Signs in on a new device, and waits for what every book needs. The records may still be on their way. */
  async function join(name: string) {
    const device = createDevice(name)
    setClock(device)
    const page = await open(device)
    const { app } = page
    story.tell(name, 'signs in')
    await signIn(page)
    await lookUntil(() => app.getActiveBookId(), app.loadBookList)
    if (!devices.length) await clock.wait(app.createBook('旅行'))
    for (const { id } of app.getCachedBooks()) {
      await clock.wait(app.switchBook(id))
      await lookUntil(
        () => app.getCachedCategories().length,
        () => app.refreshEntryMetadata('categories'),
      )
      await lookUntil(
        () => app.getCachedAccounts().length,
        () => app.refreshEntryMetadata('accounts'),
      )
    }
    devices.push(device)
  }

  async function lookUntil(isThere: () => unknown, look: () => Promise<unknown>) {
    while (!isThere()) {
      await clock.wait(look())
      if (!isThere()) await clock.pass(chance.between(1_000, 20_000))
    }
  }

  function setOnline(device: Device, isOnline: boolean) {
    story.tell(device.name, isOnline ? 'is online' : 'is offline')
    device.isOnline = isOnline
    for (const { later, announce } of device.pages)
      later(() => announce(new Event(isOnline ? 'online' : 'offline')))
  }

  /** Somebody sets the clock, or the device does so by itself. */
  function setClock(device: Device) {
    device.ahead = chance.pick(WRONG_CLOCKS) * chance.pick([-1, 1])
    story.tell(device.name, 'has a clock that is ahead by', device.ahead / MINUTE, 'minutes')
  }

  /** Somewhere in the middle of what the page is doing. What it was doing does not go on. */
  async function crash(page: Page) {
    for (let turns = chance.between(1, 150); turns > 0; turns--) await world.turn()
    story.tell(page.device.name, 'loses a page')
    page.close()
  }

  /** Not beside another page, whose login would end with that. */
  async function signInAgain(page: Page) {
    const { device, app } = page
    if (device.pages.size > 1) return
    story.tell(device.name, 'signs out, and in again')
    app.logout()
    await clock.pass(chance.between(0, 10_000))
    await signIn(page)
  }

  async function restartServer() {
    story.tell('server', 'is down')
    await server.stop()
    await clock.pass(chance.between(0, 90_000))
    await server.start()
    story.tell('server', 'is up')
  }

  /** While it books what a page sends, if that comes soon enough. */
  async function killServer({ app }: Page) {
    server.killAfter(chance.between(1, 6))
    void app.syncNow()
    await clock.pass(chance.between(1_000, 10_000))
    story.tell('server', server.isRunning() ? 'is killed' : 'was killed while it was writing')
    server.kill()
    await clock.pass(chance.between(0, 90_000))
    await server.start()
    story.tell('server', 'is up')
  }

  await join('phone')
  await join('laptop')
  const [phone] = devices[0]!.pages
  return {
    line,
    devices,
    books: phone!.app.getCachedBooks().map(({ id }) => id),
    pages: () => devices.flatMap((device) => [...device.pages]),
    get,
    ask,
    open,
    join,
    setOnline,
    setClock,
    crash,
    signInAgain,
    restartServer,
    killServer,
    close: server.remove,
  }
}
