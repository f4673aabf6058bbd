import { createHash } from 'node:crypto'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { LOSSES, openDatabases } from './databases'
import type { Application, Browser, PageStarter } from './load-page'
import type { Person } from './accounts'
import type { Shell } from './shell'
import { dateOf, type World } from './world'

/** A phone or a computer: what all its pages share. */
export interface Device {
  name: string
  owner: Person
  isOnline: boolean
  /** By how much its clock is wrong, in milliseconds. */
  ahead: number
  /** How many of the writes to its disk fail. */
  failures: number
  storage: Map<string, string>
  databases: IDBFactory
  /** By what its pages do one after the other: when that is free again. */
  locks: Map<string, Promise<unknown>>
  pages: Set<Page>
  /** Around the pages of the phone that pays. */
  shell?: Shell
  /** The page that somebody has before them. */
  front?: Page
}

/** An open page of the application. */
export interface Page {
  device: Device
  app: Application
  /** What the tab keeps, also when it is opened again after a crash. */
  session: Map<string, string>
  /** Does something in this page, if it is still there then. */
  later(task: () => unknown, delay?: number): number
  announce(event: Event): void
  hear(channel: string, message: unknown): void
  /** Somebody turns to this page. */
  show(): void
  hide(): void
  /** From one moment to the next the page is gone, whatever it was doing. */
  close(): void
}

export type Send = (page: Page, path: string, options: RequestInit) => Promise<Response>

type Channel = { name: string; onmessage?: (event: { data: unknown }) => void }

export const createDevice = (name: string, owner: Person, shell?: Shell): Device => ({
  name,
  owner,
  shell,
  isOnline: true,
  ahead: 0,
  failures: 0,
  storage: new Map(),
  databases: new IDBFactory(),
  locks: new Map(),
  pages: new Set(),
})

/** Opens a page and starts the application's modules in it. */
export function openPage(
  { clock, chance, story }: World,
  startPage: PageStarter,
  send: Send,
  device: Device,
  session: Map<string, string>,
): Page {
  const window = Object.assign(new EventTarget(), {
    matchMedia: () => ({ matches: false }),
    AndroidBridge: device.shell?.bridge,
  })
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  const databases = openDatabases(
    device.databases,
    () => chance.happens(device.failures) && chance.pick(LOSSES),
  )
  const channels = new Set<Channel>()
  let isOpen = true
  let tellClosed: (() => void) | undefined
  const closed = new Promise<void>((resolve) => (tellClosed = resolve))

  const later = (task: () => unknown, delay = 0) => clock.setTimer(() => isOpen && task(), delay)
  const tell = (...texts: unknown[]) => story.tell(device.name, ...texts)
  const others = () => [...device.pages].filter((other) => other !== page)

  class BroadcastChannel implements Channel {
    onmessage?: Channel['onmessage']
    constructor(readonly name: string) {
      channels.add(this)
    }
    postMessage(message: unknown) {
      const copy = structuredClone(message)
      for (const other of others()) other.later(() => other.hear(this.name, copy), chance.between(0, 20))
    }
    close() {
      channels.delete(this)
    }
  }

  class MessageChannel {
    port1: { onmessage?: () => void; close(): void } = { close() {} }
    port2 = { postMessage: () => void later(() => this.port1.onmessage?.()) }
  }

  /** Each picture can be read. */
  class Image {
    onload?: () => void
    naturalWidth = 1
    naturalHeight = 1
    set src(_: string) {
      later(() => this.onload?.())
    }
  }

  function setVisibility(state: string) {
    if (document.visibilityState === state) return
    document.visibilityState = state
    document.dispatchEvent(new Event('visibilitychange'))
  }

  const tellOthers = (key: string) => {
    for (const other of others()) {
      other.later(() => other.announce(Object.assign(new Event('storage'), { key })))
    }
  }

  /** Work waits for other work of the same name, also in other pages. With a page its work is over. */
  async function lock<T>(name: string, work: () => Promise<T>): Promise<T> {
    const { locks } = device
    const result = Promise.resolve(locks.get(name)).then(work)
    locks.set(name, Promise.race([closed, result.catch(() => {})]))
    return result
  }

  function timeout(ms: number): AbortSignal {
    const controller = new AbortController()
    later(() => controller.abort(new DOMException('The answer took too long.', 'TimeoutError')), ms)
    return controller.signal
  }

  const browser: Browser = {
    AbortSignal: { timeout },
    BroadcastChannel,
    Date: dateOf(() => clock.now() + device.ahead),
    IDBKeyRange,
    Image,
    MessageChannel,
    clearInterval() {},
    clearTimeout: clock.clearTimer,
    console: { ...console, debug: tell, warn: tell },
    crypto: { randomUUID: chance.uuid, subtle: { digest } },
    document,
    fetch: (path: string, options: RequestInit = {}) => send(page, path, options),
    globalThis: {},
    indexedDB: databases,
    localStorage: storageOf(device.storage, tellOthers),
    location: new URL('http://127.0.0.1:8008/'),
    navigator: {
      get onLine() {
        return device.isOnline
      },
      userAgent: 'simulation',
      locks: { request: lock },
      storage: { persist: async () => true },
    },
    performance: { now: clock.now },
    sessionStorage: storageOf(session),
    // Only screens look at the clock again and again, and there are none here.
    setInterval() {},
    setTimeout: later,
    window,
  }

  const page: Page = {
    device,
    app: startPage(browser),
    session,
    later,
    announce: (event) => void window.dispatchEvent(event),
    hear(name, data) {
      for (const channel of channels) if (channel.name === name) channel.onmessage?.({ data })
    },
    show() {
      setVisibility('visible')
      if (device.front === page) return
      device.front = page
      window.dispatchEvent(new Event('focus'))
    },
    hide: () => setVisibility('hidden'),
    close() {
      isOpen = false
      device.pages.delete(page)
      databases.lose()
      tellClosed?.()
    },
  }
  device.pages.add(page)
  return page
}

/** As in a browser, the stored texts are also properties. */
function storageOf(items: Map<string, string>, tell: (key: string) => void = () => {}) {
  const storage = {
    getItem: (key: string) => items.get(key) ?? null,
    setItem(key: string, value: string) {
      items.set(key, String(value))
      tell(key)
    },
    removeItem(key: string) {
      if (items.delete(key)) tell(key)
    },
  }
  return new Proxy(storage, {
    ownKeys: () => [...items.keys()],
    getOwnPropertyDescriptor: (_, key) => ({
      value: items.get(String(key)),
      enumerable: true,
      configurable: true,
    }),
  })
}

const digest = async (_: string, data: BufferSource) =>
  new Uint8Array(
    createHash('sha256')
      .update(new Uint8Array(data as ArrayBuffer))
      .digest(),
  ).buffer
