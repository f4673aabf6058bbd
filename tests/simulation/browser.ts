/*
 * Builds the browser globals that the application needs, so that several tabs and devices can run
 * in one process on the clock of a simulated world. Tabs of a device share its local storage and
 * databases, and reach each other through its set of pages. Each tab has one flag that tells
 * whether it is still open. Timers, storage, databases and messages consult it, so a closed tab
 * runs no further timers and writes nothing more to its storage.
 */
import { createHash } from 'node:crypto'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import type { PageStarter } from './load-page'
import type { World } from './world'

/** What a page of the application finds in a browser, and nothing more. */
export type Browser = ReturnType<typeof openWindow>

/** What all pages of one device share. */
export interface Device {
  name: string
  isOnline: boolean
  local: Map<string, string>
  databases: IDBFactory
  pages: Set<Browser>
}

export type Send = (browser: Browser, address: string, options: RequestInit) => Promise<Response>

export const createDevice = (name: string): Device => ({
  name,
  isOnline: true,
  local: new Map(),
  databases: new IDBFactory(),
  pages: new Set(),
})

/** A tab. Its session storage outlives a crash, as it does when a browser opens its tabs again. */
export function openWindow(world: World, device: Device, send: Send, session: Map<string, string>) {
  const { clock, chance } = world
  const window = new EventTarget()
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  const transactions = new Set<IDBTransaction>()
  const connections = new Set<IDBDatabase>()
  const channels = new Set<{ name: string; onmessage?: (event: { data: unknown }) => void }>()
  let isOpen = true

  const others = () => [...device.pages].filter((page) => page !== browser)

  const storage = (items: Map<string, string>, tell: (key: string) => void = () => {}) => {
    const write = (change: () => unknown, key: string) => {
      if (!isOpen) return
      change()
      tell(key)
    }
    // Makes the stored keys visible to code that lists them as those of an object. The target
    // holds only the methods, so the traps name the items, and each must be reported as
    // configurable, or the proxy would throw for a property that its target lacks.
    return new Proxy(
      {
        getItem: (key: string) => items.get(key) ?? null,
        setItem: (key: string, value: string) => write(() => items.set(key, String(value)), key),
        // Removing what isn't there changes nothing, so the other tabs hear nothing.
        removeItem: (key: string) => items.has(key) && write(() => items.delete(key), key),
      },
      {
        ownKeys: () => [...items.keys()],
        getOwnPropertyDescriptor: (_, key) => ({
          value: items.get(String(key)),
          enumerable: true,
          configurable: true,
        }),
      },
    )
  }

  const tellOthers = (key: string) => {
    for (const page of others())
      page.later(() => page.window.dispatchEvent(Object.assign(new Event('storage'), { key })))
  }

  /** Does something in this page, if it is still there then. */
  const later = (task: () => unknown, delay = 0) => clock.setTimer(() => void (isOpen && task()), delay)

  const indexedDB = {
    open(name: string, version: number) {
      if (!isOpen) throw new Error('The page is closed.')
      const request = device.databases.open(name, version)
      // Registered before the page gets the request, so this runs ahead of the page's own
      // handlers. If the tab closed while the database was opening, the late connection is closed
      // and the page never hears of the success.
      request.addEventListener('success', (event) => {
        watch(request.result)
        if (isOpen) return
        request.result.close()
        event.stopImmediatePropagation()
      })
      return request
    },
  }

  /** Knows what must be undone when the page disappears. */
  function watch(database: IDBDatabase) {
    connections.add(database)
    const begin = database.transaction.bind(database)
    database.transaction = (...terms) => {
      if (!isOpen) throw new Error('The page is closed.')
      const transaction = begin(...terms)
      transactions.add(transaction)
      // Ended transactions leave the set, so closing the tab aborts only those still under way.
      for (const end of ['complete', 'abort'])
        transaction.addEventListener(end, () => transactions.delete(transaction))
      return transaction
    }
  }

  class BroadcastChannel {
    onmessage?: (event: { data: unknown }) => void
    constructor(readonly name: string) {
      channels.add(this)
    }
    postMessage(message: unknown) {
      if (!isOpen) return
      // Copied at the moment of sending, so later changes by the sender reach nobody. Each
      // delivery draws its own delay, and two messages may therefore arrive in the opposite order.
      const data = structuredClone(message)
      for (const page of others()) page.later(() => page.hear(this.name, data), chance.between(0, 20))
    }
    close() {
      channels.delete(this)
    }
  }

  class MessageChannel {
    port1: { onmessage?: () => void; close(): void } = { close() {} }
    /**
     * Takes no message along: it only wakes whatever handler the first port has when the task
     * runs, which may be set after posting.
     */
    port2 = { postMessage: () => void later(() => this.port1.onmessage?.()) }
  }

  const browser = {
    device,
    window,
    later,
    session,
    isOpen: () => isOpen,
    hear(name: string, data: unknown) {
      for (const channel of channels) if (channel.name === name) channel.onmessage?.({ data })
    },

    putAway(isHidden: boolean) {
      document.visibilityState = isHidden ? 'hidden' : 'visible'
      document.dispatchEvent(new Event('visibilitychange'))
    },

    /** The page is gone from one moment to the next, whatever it was doing. */
    close() {
      // The flag falls first, so that nothing set off by the steps below can begin new work in
      // this tab.
      isOpen = false
      device.pages.delete(browser)
      for (const transaction of transactions) {
        // The page is gone and must not learn through these handlers how its transaction ended.
        transaction.oncomplete = transaction.onabort = null
        try {
          transaction.abort()
        } catch {
          // It is being written to the disk, and will be.
        }
      }
      for (const database of connections) database.close()
    },

    /** Starts the application with this browser around it. */
    start: (startPage: PageStarter) => startPage(globals),
  }

  const globals = {
    window,
    document,
    location: new URL('http://127.0.0.1:8008/'),
    navigator: {
      // Read anew each time, since a device can lose its network while the tab is open.
      get onLine() {
        return device.isOnline
      },
      userAgent: 'simulation',
      storage: { persist: async () => true },
    },
    localStorage: storage(device.local, tellOthers),
    sessionStorage: storage(session),
    indexedDB,
    IDBKeyRange,
    BroadcastChannel,
    MessageChannel,
    fetch: (address: string, options: RequestInit = {}) => send(browser, address, options),
    setTimeout: later,
    clearTimeout: clock.clearTimer,
    performance: { now: clock.now },
    crypto: {
      randomUUID: chance.uuid,
      subtle: { digest: async (_: string, data: ArrayBuffer) => sha256(data) },
    },
    AbortSignal: { timeout: (ms: number) => abortAfter(ms) },
    console: { ...console, warn: (...texts: unknown[]) => world.note(device.name, ...texts) },
  }

  function abortAfter(ms: number) {
    const controller = new AbortController()
    // Uses the timer of the tab, so the timeout follows the simulated clock and never fires once
    // the tab is closed.
    later(() => controller.abort(new DOMException('The request took too long.', 'TimeoutError')), ms)
    return controller.signal
  }

  device.pages.add(browser)
  return browser
}

/**
 * The digest is copied because a Node buffer may be a view into a larger pool: this way the result
 * holds exactly the 32 bytes of the hash.
 */
const sha256 = (data: ArrayBuffer) =>
  new Uint8Array(createHash('sha256').update(new Uint8Array(data)).digest()).buffer
