import { createAccounts, type Accounts } from './accounts'
import { MINUTE } from './clock'
import { openConsole } from './console'
import { createDevice, openPage, type Device, type Page } from './device'
import { openLine, type Witness } from './line'
import type { PageStarter } from './load-page'
import { createMemberships, type Memberships } from './membership'
import { openServer } from './server'
import { createShell, type Shell } from './shell'
import type { World } from './world'

/** By how much: hardly, like most, or by hours and days, like one without a network whose battery was empty. */
const WRONG_CLOCKS = [0, 2_000, 3 * MINUTE, 5 * 60 * MINUTE, 40 * 24 * 60 * MINUTE]

export type Household = Awaited<ReturnType<typeof openHousehold>>

/**
 * A server, and a phone and a laptop whose owner keeps two books. To one of these somebody else is invited, who has a phone and
 * a book, too.
 */
export async function openHousehold(
  world: World,
  startPage: PageStarter,
  watch: (memberships: Memberships, accounts: Accounts) => Witness,
) {
  const { clock, chance, story } = world
  const server = openServer()
  const devices: Device[] = []
  /** Those of people who were deleted. */
  const strayDevices: Device[] = []
  const operator = await openConsole(server)
  const accounts = createAccounts(world, server, operator)
  const mother = await accounts.register('妈妈', '13800138000')
  const aunt = await accounts.register('小姨', '13900139000')
  let recallAccounts = accounts.remember()
  const memberships = createMemberships(world, server, operator, accounts, mother, aunt)
  const line = openLine(world, server, watch(memberships, accounts))

  async function signIn({ app, device: { owner } }: Page) {
    const token = await accounts.logIn(owner)
    if (token) await clock.wait(app.completeLogin({ user: owner.user, token }))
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
    if (device.shell) app.followPayments()
    return page
  }

  /** Signs in on a new device, and waits for what every book needs. The records may still be on their way. */
  async function join(name: string, owner = mother, shell?: Shell) {
    const device = createDevice(name, owner, shell)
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
    const clocks = device.shell ? WRONG_CLOCKS.slice(0, 3) : WRONG_CLOCKS
    device.ahead = chance.pick(clocks) * chance.pick([-1, 1])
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
    if (device.pages.size > 1 || accounts.isBanned(device.owner)) return
    story.tell(device.name, 'signs out, and in again')
    app.logout()
    await clock.pass(chance.between(0, 10_000))
    await signIn(page)
  }

  /** People read on their devices that the server no longer knows them there. */
  async function signInWhereEnded() {
    for (const device of devices) {
      const [page] = device.pages
      if (page!.app.isRemoteAuthRequired() && !accounts.isBanned(device.owner)) await signInOnce(device)
    }
  }

  /** In one page: the login of another would end with that. */
  async function signInOnce({ name, pages }: Device) {
    const [page, ...others] = pages
    for (const other of others) other.close()
    story.tell(name, 'signs in again')
    await signIn(page!)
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

  async function copyServer(): Promise<string> {
    story.tell('server', 'is copied')
    recallAccounts = accounts.remember()
    return server.copy()
  }

  async function goBackTo(backup: string) {
    story.tell('server', 'goes back to its copy')
    await server.goBackTo(backup)
    await recallAccounts()
  }

  await join('phone', mother, createShell())
  await join('laptop')
  await memberships.share(booksOn(devices[0]!)[1]!)
  await join("aunt's phone", aunt)
  const books = [...new Set(devices.flatMap(booksOn))]
  return {
    ...memberships,
    accounts,
    line,
    devices,
    strayDevices,
    books,
    /** Those that the owner of a device is in now. */
    booksOf: ({ owner }: Device) => books.filter((book) => memberships.rightsOf(owner, book)),
    pages: () => devices.flatMap((device) => [...device.pages]),
    open,
    join,
    setOnline,
    setClock,
    crash,
    signInAgain,
    signInWhereEnded,
    signInOnce,
    restartServer,
    killServer,
    copyServer,
    goBackTo,
    close: server.remove,
  }
}

const booksOn = ({ pages }: Device) => [...pages][0]!.app.getCachedBooks().map(({ id }) => id)
