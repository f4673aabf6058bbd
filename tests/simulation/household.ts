import { createDevice, openWindow, type Browser, type Device } from './browser'
import { openLine, type Witness } from './line'
import type { Application, PageStarter } from './load-page'
import { openServer } from './server'
import type { World } from './world'

/** An open page of the application, with somebody before it. */
export interface Tab {
  device: Device
  browser: Browser
  app: Application
}

export type Household = Awaited<ReturnType<typeof openHousehold>>

/** A server, two devices of one family, and two books that both devices have opened once. */
export async function openHousehold(world: World, startPage: PageStarter, witness: Witness) {
  const { clock, chance, note } = world
  const server = openServer()
  const line = openLine(world, server, witness)
  const tabs = new Set<Tab>()

  async function open(device: Device, session = new Map<string, string>()): Promise<Tab> {
    const browser = openWindow(world, device, line.send, session)
    const app = browser.start(startPage)
    const tab = { device, browser, app }
    app.installRepository()
    app.installLink()
    app.migrateStoredToken()
    await clock.wait(app.ensureRepositoryReady())
    app.startSyncEngine()
    tabs.add(tab)
    return tab
  }

  const registration = await server.answer({
    method: 'POST',
    path: '/api/auth/register',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ phone: '13800138000', password: '桂花载酒-2027' }),
  })
  const login = JSON.parse(registration.body)

  const devices: Device[] = []

  /** Signs in on a new device, and waits there until the books and their lists have come. */
  async function join(name: string): Promise<Tab> {
    const device = createDevice(name)
    const tab = await open(device)
    const { isBad } = line
    line.isBad = false
    await clock.wait(tab.app.completeLogin(login))
    if (!devices.length) await clock.wait(tab.app.createBook('旅行'))
    await clock.wait(tab.app.loadBookList())
    for (const { id } of tab.app.getCachedBooks()) {
      await clock.wait(tab.app.switchBook(id))
      await clock.wait(tab.app.refreshEntryMetadata('categories'))
      await clock.wait(tab.app.refreshEntryMetadata('accounts'))
    }
    line.isBad = isBad
    devices.push(device)
    return tab
  }

  const phone = await join('phone')
  await join('laptop')
  const books = phone.app.getCachedBooks().map(({ id }) => id)

  async function ask(path: string, book: string) {
    const headers = { authorization: `Bearer ${login.token}` }
    const reply = await server.answer({ method: 'GET', path: `${path}?book_id=${book}`, headers })
    return { headers: reply.headers, body: JSON.parse(reply.body) }
  }

  return {
    books,
    line,
    ask,
    devices,
    join,
    tabs: (device?: Device) => [...tabs].filter((tab) => !device || tab.device === device),

    /** A second tab with the same login, as "duplicate tab" makes it. */
    duplicate: ({ device, browser }: Tab) => open(device, new Map(browser.session)),

    setOnline(device: Device, isOnline: boolean) {
      note(device.name, isOnline ? 'is online' : 'is offline')
      device.isOnline = isOnline
      for (const { later, window } of device.pages)
        later(() => window.dispatchEvent(new Event(isOnline ? 'online' : 'offline')))
    },

    /** The page disappears while it works, and nothing that it was doing goes on. */
    async crash(tab: Tab) {
      for (let turns = chance.between(1, 150); turns > 0; turns--) await world.turn()
      note(tab.device.name, 'loses a page')
      tab.browser.close()
      tabs.delete(tab)
    },

    /** Not beside another tab, which would have to sign in, too. */
    async signInAgain({ device, app }: Tab) {
      if (device.pages.size > 1) return
      note(device.name, 'signs out and in again')
      app.logout()
      await clock.pass(chance.between(0, 10_000))
      await clock.wait(app.completeLogin(login))
    },

    open,
    restartServer: server.restart,
    close: server.remove,
  }
}
