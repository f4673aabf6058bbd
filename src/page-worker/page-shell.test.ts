/*
 * Checks how the page worker stores, serves and clears away the files of its releases. The shared
 * variables below are browser and server at once, and the simulated scope looks up caches, pages
 * and isOnline on each call, so a change to them reaches workers that already run. publish puts a
 * release on the server, installs its worker and activates it if it asked to take over. openPage
 * and introduce then play the pages, while read and open play their requests. Each served text
 * names its file and release, so an expected text also tells whose file was delivered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createPageShell, type Release, type WindowPage, type WorkerScope } from './page-shell'

// A small browser: caches, open pages, and a network that serves the files of whatever release stands on the server.

const HOME = 'https://hehe.example/'

/**
 * The picture is in files but not in precache: installing leaves it out, and it is stored only
 * once a page has asked for it.
 */
const releaseOf = (id: string): Release => ({
  id,
  precache: ['index.html', `assets/start-${id}.js`, `assets/search-${id}.js`],
  files: ['index.html', `assets/start-${id}.js`, `assets/search-${id}.js`, 'assets/bank.svg'],
})

let caches: Map<string, Map<string, string>>
let served: Map<string, string>
/** What the browser itself remembers of earlier answers, and gives to whoever does not insist on a fresh one. */
let remembered: Map<string, string>
let isOnline: boolean
let isFull: boolean
/** A new worker waits until the pages of the former are closed, unless it asks not to. */
let mayTakeOver: boolean
let pages: (WindowPage & { heard: unknown[]; isControlled: boolean })[]
let registration: { scope: string; installing: object | null; waiting: object | null }

// served and mayTakeOver get their values later: putOnServer must have filled served before
// anything is fetched, and publish resets mayTakeOver for each worker.
beforeEach(() => {
  caches = new Map()
  remembered = new Map()
  isOnline = true
  isFull = false
  pages = []
  registration = { scope: HOME, installing: null, waiting: null }
})

/**
 * Replaces everything on the server, so the files of the former release are gone from there and
 * can come only from a cache or from what the browser remembers.
 */
function putOnServer({ id, files }: Release) {
  served = new Map(files.map((file) => [HOME + file, `${file} of ${id}`]))
  served.set(HOME, `index.html of ${id}`)
}

/**
 * The query is dropped, and an answer once remembered wins over the server unless the caller
 * passes cache 'reload'. Without 'reload', installing release two would store the remembered
 * "index.html of one" under its own name.
 */
async function fetchFile(request: Request | string, { cache }: RequestInit = {}) {
  if (!isOnline) throw new TypeError('Failed to fetch')
  const { origin, pathname } = new URL(typeof request === 'string' ? request : request.url)
  const url = origin + pathname
  const text = (cache === 'reload' ? undefined : remembered.get(url)) ?? served.get(url)
  if (text !== undefined) remembered.set(url, text)
  const reply = new Response(text ?? 'not found', { status: text === undefined ? 404 : 200 })
  // A Response made by hand has the type 'default', but the worker keeps a fetched file only if
  // its type is 'basic'.
  return Object.defineProperty(reply, 'type', { value: 'basic' })
}

/**
 * Opening creates the cache if there is none, as in a browser. Each match builds a new Response,
 * because a body can be read only once.
 */
function openCache(name: string) {
  const held = caches.get(name) ?? new Map<string, string>()
  caches.set(name, held)
  return {
    match: async (file: string | Request) => {
      const url = typeof file === 'string' ? file : file.url
      return held.has(url) ? new Response(held.get(url)) : undefined
    },
    keys: async () => [...held.keys()].map((url) => ({ url })),
    delete: async ({ url }: Request) => held.delete(url),
    put: async (url: string, reply: Response) => {
      if (isFull) throw new DOMException('Quota exceeded', 'QuotaExceededError')
      held.set(url, await reply.text())
    },
  }
}

/**
 * The registration object is taken over as it is when the worker starts, so a test must change its
 * fields: assigning a new object would not reach that worker.
 */
const scope = () =>
  ({
    registration,
    fetch: fetchFile,
    skipWaiting: async () => void (mayTakeOver = true),
    caches: {
      open: async (name: string) => openCache(name),
      keys: async () => [...caches.keys()],
      delete: async (name: string) => caches.delete(name),
    },
    clients: {
      claim: async () => pages.forEach((page) => (page.isControlled = true)),
      matchAll: async ({ includeUncontrolled = false } = {}) =>
        pages.filter((page) => includeUncontrolled || page.isControlled),
    },
  }) as unknown as WorkerScope

const startWorker = (release: Release) => createPageShell(scope(), release)
type Worker = ReturnType<typeof startWorker>

/** A release comes to the server and from there to the device, while pages of the one before may be open. */
async function publish(id: string) {
  // The files must be on the server before install fetches them. mayTakeOver is cleared before
  // install, so that a true afterwards comes from this worker and not from an earlier one.
  putOnServer(releaseOf(id))
  const worker = startWorker(releaseOf(id))
  mayTakeOver = false
  await worker.install()
  if (mayTakeOver) await worker.activate()
  return worker
}

function openPage(url = HOME) {
  const heard: unknown[] = []
  const postMessage = (said: unknown) => heard.push(said)
  // A new page starts uncontrolled until some worker claims it. The number in its id is the count
  // of open pages, so ids stay distinct as long as no page is removed before another opens.
  const page = { id: `page-${pages.length}`, url, heard, postMessage, isControlled: false }
  pages.push(page)
  return page
}
const introduce = (page: WindowPage, worker: Worker, id: string) =>
  worker.hear({ type: 'coinquill:client-entry', entry: `${HOME}assets/start-${id}.js` }, page)

/** What the page gets to read, or nothing where the browser asks the network by itself. */
async function read(worker: Worker, path: string, { mode = 'no-cors', method = 'GET' } = {}) {
  // A full address in path replaces HOME, which is how a request to another site is made. When
  // answer returns undefined, so does read.
  const reply = await worker.answer({ url: new URL(path, HOME).href, mode, method } as Request)
  return reply?.text()
}
const open = (worker: Worker, path = '') => read(worker, path, { mode: 'navigate' })

const releasesHeld = () => [...caches.keys()].map((name) => name.replace('coinquill-shell-', ''))

test('after the first visit the application starts without a network, also from a deep link', async () => {
  const worker = await publish('one')
  isOnline = false
  for (const address of ['', 'index.html', '?modal=search']) {
    expect(await open(worker, address)).toBe('index.html of one')
  }
  expect(await read(worker, 'assets/search-one.js')).toBe('assets/search-one.js of one')
})

// The query is no part of the key, so the picture asked for with "?size=2" is found later without
// it. The stray file lies in the assets folder and passes through the worker, but is not stored
// because the release does not list it.
test('a picture is kept once it was seen, and what is no file of the release never', async () => {
  const worker = await publish('one')
  served.set(`${HOME}assets/stray.svg`, 'stray')
  expect(await read(worker, 'assets/bank.svg?size=2')).toBe('assets/bank.svg of one')
  expect(await read(worker, 'assets/stray.svg')).toBe('stray')
  isOnline = false
  expect(await read(worker, 'assets/bank.svg')).toBe('assets/bank.svg of one')
  await expect(read(worker, 'assets/stray.svg')).rejects.toThrow('Failed to fetch')
})

test('a page that was on its way while the worker started has its files too', async () => {
  const worker = await publish('one')
  const late = openPage()
  await introduce(late, worker, 'one')
  expect(late.isControlled).toBe(true)
})

test('a full device still shows what the network brings', async () => {
  const worker = await publish('one')
  // Only now, after installing: a full device would make install itself fail.
  isFull = true
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(await read(worker, 'assets/bank.svg')).toBe('assets/bank.svg of one')
  warn.mockRestore()
})

// Each row fails a different condition in answer. The one of another site has the path of a
// precached file, so only its origin sets it apart.
test.each([
  ['a request to the server', 'api/transactions', {}],
  ['a change', 'index.html', { method: 'POST' }],
  ['another site', 'https://elsewhere.example/assets/start-one.js', {}],
  ['another page of this site', 'admin', { mode: 'navigate' }],
])('%s is left to the browser', async (_, path, options) => {
  expect(await read(await publish('one'), path, options)).toBeUndefined()
})

test('a page that runs while a new release comes keeps its files, until no page needs them', async () => {
  const first = await publish('one')
  const [reading, writing] = [openPage(), openPage(`${HOME}index.html?modal=add`)]
  // This page never tells what it runs, yet does not hold back the clearing, because its path is
  // not one of the application's.
  openPage(`${HOME}admin`)
  await introduce(reading, first, 'one')
  await introduce(writing, first, 'one')
  expect(reading.heard).toEqual([{ type: 'coinquill:shell-version', current: true }])

  const second = await publish('two')
  expect(reading.heard.at(-1)).toEqual({ type: 'coinquill:shell-active' })
  await introduce(reading, second, 'one')
  expect(reading.heard.at(-1)).toEqual({ type: 'coinquill:shell-version', current: false })
  // The server no longer has this file, so once the browser has forgotten it too, only the older
  // cache can supply it.
  remembered.clear()
  expect(await read(second, 'assets/search-one.js')).toBe('assets/search-one.js of one')
  expect(await open(second)).toBe('index.html of two')

  // One page was loaded again, another has not said yet what it runs, and a third runs beside the worker.
  const beside = openPage()
  // Each worker keeps its own list of what pages run. The second has not heard from writing or
  // beside, and a page it knows nothing of counts as one that may need the old files.
  await introduce(reading, second, 'two')
  expect(releasesHeld()).toEqual(['one', 'two'])
  await introduce(writing, second, 'two')
  expect(releasesHeld()).toEqual(['one', 'two'])

  caches.set('receipts', new Map())
  // Closing a page clears nothing by itself; the next introduction makes the worker look again.
  // The receipts cache stays because its name lacks the prefix.
  pages.splice(pages.indexOf(beside), 1)
  await introduce(writing, second, 'two')
  expect(releasesHeld()).toEqual(['two', 'receipts'])
})

test('a release whose files are only half there is not taken, and the one before goes on', async () => {
  const first = await publish('one')
  const half = releaseOf('two')
  // publish would serve the complete release, so the server is filled by hand. The failed install
  // deletes the cache it had begun, which leaves only "one".
  putOnServer({ ...half, files: half.files.filter((file) => !file.includes('search')) })
  await expect(startWorker(half).install()).rejects.toThrow('assets/search-two.js: HTTP 404')
  expect(releasesHeld()).toEqual(['one'])
  isOnline = false
  expect(await open(first)).toBe('index.html of one')
})

test.each(['installing', 'waiting'] as const)(
  'a page that opens while the next release is %s does not clear its files away',
  async (state) => {
    const first = await publish('one')
    putOnServer(releaseOf('two'))
    const second = startWorker(releaseOf('two'))
    registration[state] = {}
    await second.install()
    // The first worker finds its only page up to date and would delete every other release's
    // cache. Only the registration state holds it back; otherwise the last open would find nothing
    // stored and fail offline.
    await introduce(openPage(), first, 'one')
    registration[state] = null
    await second.activate()
    isOnline = false
    expect(await open(second)).toBe('index.html of two')
  },
)

test('what may go is told in bytes, and when it has gone the application still starts', async () => {
  const first = await publish('one')
  const page = openPage()
  await introduce(page, first, 'one')
  const second = await publish('two')
  await read(second, 'assets/bank.svg')
  const ask = async (free = false) => {
    const port = { postMessage: vi.fn() } as unknown as MessagePort
    await second.hear({ type: 'coinquill:spare-files', free }, null, port)
    return vi.mocked(port.postMessage).mock.calls[0]![0]
  }

  // The texts are plain ASCII, so length equals bytes: 15 for the file name and 7 for " of two"
  // make 22.
  const picture = 'assets/bank.svg of two'.length
  expect(await ask()).toEqual({ releases: 0, pictures: picture })
  // With no page open, nothing needs release one: its three precached texts have 17, 26 and 27
  // bytes, 70 in all. Its picture was never read, so it does not count.
  pages = []
  const former = releaseOf('one').precache.reduce((sum, file) => sum + `${file} of one`.length, 0)
  expect(await ask(true)).toEqual({ releases: former, pictures: picture })
  expect(await ask()).toEqual({ releases: 0, pictures: 0 })
  isOnline = false
  expect(await open(second)).toBe('index.html of two')
})
