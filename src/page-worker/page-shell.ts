// Keeps the files of one release, so that the application starts without a network. Pages of an older release go on
// running with the files of theirs, until none of them is open any more.

export interface Release {
  id: string
  /** Fetched when the worker is installed: whatever a start without a network may ask for. */
  precache: string[]
  /** Every file of the release; only these are ever stored. */
  files: string[]
}

export interface WindowPage {
  id: string
  url: string
  postMessage(message: unknown): void
}

/** What the browser gives a service worker, as far as it is used here. */
export interface WorkerScope {
  registration: { scope: string; installing: object | null; waiting: object | null }
  caches: CacheStorage
  fetch: typeof fetch
  skipWaiting(): Promise<void>
  clients: {
    claim(): Promise<void>
    matchAll(options?: { type: 'window'; includeUncontrolled?: boolean }): Promise<readonly WindowPage[]>
  }
}

/** In bytes. */
export interface SpareFiles {
  /** Of former releases that no open page runs. */
  releases: number
  pictures: number
}

const CACHE_PREFIX = 'coinquill-shell-'
const APPLICATION_PAGE = 'index.html'
const FETCHED_AT_ONCE = 6

export function createPageShell(scope: WorkerScope, release: Release) {
  const base = new URL('./', scope.registration.scope)
  const urlFor = (file: string) => new URL(file, base).href
  const cacheName = CACHE_PREFIX + release.id
  const precache = release.precache.map(urlFor)
  const allowed = new Set(release.files.map(urlFor))
  const pagePaths = new Set([base.pathname, new URL(APPLICATION_PAGE, base).pathname])
  const clientEntries = new Map<string, string>()

  async function install() {
    const cache = await scope.caches.open(cacheName)
    try {
      for (let next = 0; next < precache.length; next += FETCHED_AT_ONCE) {
        await Promise.all(precache.slice(next, next + FETCHED_AT_ONCE).map((url) => store(cache, url)))
      }
    } catch (error) {
      await scope.caches.delete(cacheName)
      throw error
    }
    await scope.skipWaiting()
  }

  async function store(cache: Cache, url: string) {
    const reply = await scope.fetch(url, { cache: 'reload', credentials: 'omit' })
    if (!reply.ok) throw new Error(`${url}: HTTP ${reply.status}`)
    await cache.put(url, reply)
  }

  async function activate() {
    await scope.clients.claim()
    for (const page of await scope.clients.matchAll({ type: 'window' })) {
      page.postMessage({ type: 'coinquill:shell-active' })
    }
  }

  async function hear(message: any, sender: WindowPage | null, reply?: MessagePort) {
    if (message?.type === 'coinquill:spare-files') {
      return reply?.postMessage(await measureSpare(message.free === true))
    }
    if (message?.type !== 'coinquill:client-entry' || !sender?.id) return
    await scope.clients.claim()
    const entry = String(message.entry ?? '')
    clientEntries.set(sender.id, entry)
    sender.postMessage({ type: 'coinquill:shell-version', current: allowed.has(entry) })
    await dropOlderReleases()
  }

  async function dropOlderReleases() {
    await Promise.all((await unusedReleases()).map((name) => scope.caches.delete(name)))
  }

  async function unusedReleases() {
    const pages = await scope.clients.matchAll({ type: 'window', includeUncontrolled: true })
    const upToDate = pages.filter(isAppWindow).every(({ id }) => allowed.has(clientEntries.get(id) ?? ''))
    if (!upToDate) return []
    const older = (await ourCaches()).filter((name) => name !== cacheName)
    // One of them may belong to the next release, which is still on its way in.
    const { installing, waiting } = scope.registration
    return installing || waiting ? [] : older
  }

  /** How many bytes could go without keeping any page from starting; with `free` they go. */
  async function measureSpare(free: boolean): Promise<SpareFiles> {
    const spare = { releases: 0, pictures: 0 }
    for (const name of await unusedReleases()) {
      const cache = await scope.caches.open(name)
      for (const file of await cache.keys()) spare.releases += await sizeOf(cache, file)
      if (free) await scope.caches.delete(name)
    }
    // They came one by one as they were seen, and come again.
    const cache = await scope.caches.open(cacheName)
    for (const file of await cache.keys()) {
      if (precache.includes(file.url)) continue
      spare.pictures += await sizeOf(cache, file)
      if (free) await cache.delete(file)
    }
    return spare
  }

  const ourCaches = async () => (await scope.caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX))

  function isAppWindow(page: WindowPage) {
    const { origin, pathname } = new URL(page.url)
    return origin === base.origin && pagePaths.has(pathname)
  }

  /** The answer to a request of the page, or nothing when the browser should fetch it by itself. */
  function answer(request: Request): Promise<Response> | undefined {
    const { origin, pathname } = new URL(request.url)
    if (request.method !== 'GET' || origin !== base.origin) return undefined
    const isPage = request.mode === 'navigate' && pagePaths.has(pathname)
    const isAsset = ['assets/', 'icons/'].some((folder) => pathname.startsWith(base.pathname + folder))
    const key = isPage ? urlFor(APPLICATION_PAGE) : origin + pathname
    if (!isPage && !isAsset && !allowed.has(key)) return undefined
    return serve(request, key, isAsset)
  }

  async function serve(request: Request, key: string, isAsset: boolean): Promise<Response> {
    const cache = await scope.caches.open(cacheName)
    const held = (await cache.match(key)) ?? (isAsset ? await findInOlderReleases(key) : undefined)
    if (held) return held
    const reply = await scope.fetch(request)
    if (reply.ok && reply.type === 'basic' && allowed.has(key)) await keep(cache, key, reply.clone())
    return reply
  }

  async function findInOlderReleases(key: string) {
    for (const name of await ourCaches()) {
      const held = name === cacheName ? undefined : await (await scope.caches.open(name)).match(key)
      if (held) return held
    }
    return undefined
  }

  return { install, activate, hear, answer }
}

/** The page gets its file from the network also when the device has no room left for a copy. */
const keep = (cache: Cache, key: string, reply: Response) =>
  cache.put(key, reply).catch((error) => console.warn('[OfflineShell] 文件暂未缓存:', error))

const sizeOf = async (cache: Cache, file: Request) => (await (await cache.match(file))?.blob())?.size ?? 0
