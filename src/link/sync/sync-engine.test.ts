import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { appLocked } from '@/platform/app-lock'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { getSyncCursor } from '@/storage/intake'
import { listOutbox } from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { logout } from '../login/change-login'
import { createTransaction, updateTransaction, type EntryInput } from '../records/entries'
import { runSyncCycle } from './sync-cycle'
import { startSyncEngine, syncNow } from './sync-engine'
import { showLastSynced, useSyncStatus } from './sync-status'
import { emptyDevice, later, signInHere, until } from '../test-household'
import { lineCut, startSyncServer } from './test-sync-server'

const LUNCH: EntryInput = { type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes: '午饭' }

const { syncLabel, syncState, lastSyncedAt } = useSyncStatus()
const untilLabel = (label: string) => until(() => syncLabel.value === label)
/** As many as the application needs to start a request. */
async function turns() {
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve))
}

const pushes = () => server.sent.filter(({ path }) => path.endsWith('batch-push'))

let server: ReturnType<typeof startSyncServer>
let stopEngine: () => void

function show(visibility: 'visible' | 'hidden') {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility)
  document.dispatchEvent(new Event('visibilitychange'))
}

function connect(online: boolean) {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  announce(online ? 'online' : 'offline')
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] })
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  vi.spyOn(console, 'warn').mockReturnValue()
  emptyDevice()
  await signInHere()
  server = startSyncServer()
  stopEngine = startSyncEngine()
  await untilLabel('已同步')
  server.sent.length = 0
})

afterEach(() => {
  stopEngine()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a record reaches the server two seconds later, and the chip says where it is', async () => {
  const { id } = await createTransaction(LUNCH)
  expect(syncLabel.value).toBe('1笔待处理')
  vi.advanceTimersByTime(1_999)
  expect(pushes()).toEqual([])
  vi.advanceTimersByTime(1)
  await untilLabel('已同步')
  expect(server.feed).toMatchObject([{ entity_id: id, client_mutation_id: expect.any(String) }])
  expect(listBookRows()).toMatchObject([{ id, sync_status: 'synced' }])
  expect(lastSyncedAt.value).toMatch(/^\d\d:\d\d:\d\d$/)
})

test.each([
  ['reaches the server', undefined, '已同步', 13_000],
  ['does not get through', lineCut, '同步未完成 · 本机保留', 3_000],
])('one sync is enough for a record that %s', async (_, interrupt, label, quietFor) => {
  server.interrupt = interrupt
  await createTransaction(LUNCH)
  vi.advanceTimersByTime(2_000)
  await untilLabel(label)
  server.sent.length = 0
  vi.advanceTimersByTime(quietFor)
  await turns()
  expect(server.sent).toEqual([])
})

test('a record saved while a sync goes on is never called synced, whatever another look has found', async () => {
  const replies = [later(), later()]
  const asked = () => server.paths().filter((path) => path === 'delta').length
  server.interrupt = ({ path }) => (path.endsWith('delta') ? replies[asked() - 1]?.promise : undefined)
  vi.advanceTimersByTime(15_000)
  await until(() => asked() === 1)
  const cycle = syncNow()
  await until(() => asked() === 2)
  expect(syncLabel.value).toBe('同步中')
  replies[0]!.settle()
  await untilLabel('已同步')

  await createTransaction(LUNCH)
  expect(syncLabel.value).toBe('同步中')
  replies[1]!.settle()
  await cycle
})

test('ten records leave at once', async () => {
  for (let count = 0; count < 10; count++) await createTransaction(LUNCH)
  await untilLabel('已同步')
  expect(server.feed).toHaveLength(10)
})

describe('more than one request takes', () => {
  const bytesPerSecond = 35_000 / 8

  beforeEach(async () => {
    connect(false)
    for (let count = 0; count < 501; count++) await createTransaction(LUNCH)
    connect(true)
  })

  test('goes in a few on a good line', async () => {
    expect(await syncNow()).toBe(true)
    expect(server.feed).toHaveLength(501)
    expect(pushes().length).toBeLessThan(6)
  })

  test('goes in pieces that arrive in time on a slow one', async () => {
    server.interrupt = ({ path, body }) => {
      if (path.endsWith('batch-push'))
        vi.advanceTimersByTime((JSON.stringify(body).length / bytesPerSecond) * 1_000)
    }
    expect(await runSyncCycle()).toBe(true)
    expect(server.feed).toHaveLength(501)
    const longest = Math.max(...pushes().map(({ body }) => JSON.stringify(body).length))
    expect(longest / bytesPerSecond).toBeLessThan(15)
  })
})

describe('a line that breaks', () => {
  test('before the server has the record loses nothing', async () => {
    const { id } = await createTransaction(LUNCH)
    server.interrupt = ({ path }) => (path.endsWith('batch-push') ? lineCut() : undefined)
    expect(await runSyncCycle()).toBe(false)
    expect(syncLabel.value).toBe('同步未完成 · 本机保留')
    server.interrupt = undefined
    vi.advanceTimersByTime(4_999)
    expect(pushes()).toHaveLength(1)
    vi.advanceTimersByTime(1)
    await untilLabel('已同步')
    expect(server.feed.map(({ entity_id }) => entity_id)).toEqual([id])
  })

  test('after the server has booked the record books nothing twice', async () => {
    await createTransaction(LUNCH)
    server.interrupt = ({ path, body }) => {
      if (!path.endsWith('batch-push')) return undefined
      server.interrupt = undefined
      return fetch('/api/sync/batch-push', { method: 'POST', body: JSON.stringify(body) }).then(lineCut)
    }
    expect(await runSyncCycle()).toBe(false)
    expect(await syncNow()).toBe(true)
    expect(server.feed).toHaveLength(1)
    expect(listOutbox()).toEqual([])
  })
})

test.each(['book-1', 'book-2'])(
  'a closed page leaves its question open; a minute later the server is asked, also while %s is open',
  async (openBook) => {
    await createTransaction(LUNCH)
    const end = later()
    server.interrupt = ({ path }) => (path.endsWith('batch-push') ? end.promise.then(lineCut) : undefined)
    const cutCycle = runSyncCycle()
    await until(() => pushes().length === 1)
    stopEngine()

    setActiveBook(openBook)
    vi.resetModules()
    const nextPage = await import('./sync-cycle')
    server.interrupt = undefined
    await nextPage.runSyncCycle()
    expect(server.feed).toHaveLength(0)
    vi.advanceTimersByTime(60_000)
    expect(await nextPage.runSyncCycle()).toBe(true)
    expect(server.paths()).toContain('mutation-status')
    expect(server.feed).toHaveLength(1)
    end.settle()
    await cutCycle
  },
)

test('a record that the server refuses waits for a decision, and one that it puts off for the next time', async () => {
  server.refuses = { 午饭: 'CATEGORY_MISSING', 晚饭: 'SERVER_BUSY' }
  await createTransaction(LUNCH)
  await createTransaction({ ...LUNCH, notes: '晚饭' })
  expect(await runSyncCycle()).toBe(false)
  expect(syncLabel.value).toBe('1组待核对')
  expect(pushes()).toHaveLength(1)
  expect(listOutbox()).toMatchObject([
    { state: 'REJECTED', rejection: { code: 'CATEGORY_MISSING' } },
    { state: 'PENDING', retry_count: 1 },
  ])
})

describe('the page is quiet', () => {
  test('while nobody looks, and catches up when somebody does', async () => {
    show('hidden')
    await createTransaction(LUNCH)
    vi.advanceTimersByTime(60_000)
    expect(server.sent).toEqual([])
    show('visible')
    await untilLabel('已同步')
    expect(server.feed).toHaveLength(1)
  })

  test('without a network, and starts a second after it is back', async () => {
    connect(false)
    await createTransaction(LUNCH)
    expect(syncLabel.value).toBe('离线 · 已保存在本机')
    vi.advanceTimersByTime(60_000)
    expect(server.sent).toEqual([])
    connect(true)
    vi.advanceTimersByTime(1_000)
    await untilLabel('已同步')
  })

  test('while it is locked', async () => {
    appLocked.value = true
    announce('cq:app-locked')
    await createTransaction(LUNCH)
    vi.advanceTimersByTime(60_000)
    expect(server.sent).toEqual([])
  })
})

test('with nothing to send it asks for news every 15 seconds', async () => {
  server.feed.push({
    seq: 1,
    entity_type: 'transaction',
    entity_id: 'r',
    action: 'CREATE',
    payload: remoteRow(),
  })
  vi.advanceTimersByTime(14_999)
  expect(server.sent).toEqual([])
  vi.advanceTimersByTime(1)
  await until(() => listBookRows().length === 1)
})

test('after a first download that took its time, the first news comes no later', async () => {
  stopEngine()
  emptyDevice()
  await signInHere()
  server = startSyncServer()
  server.interrupt = () => void vi.advanceTimersByTime(200)
  stopEngine = startSyncEngine()
  await until(() => server.paths().includes('delta'))
  await untilLabel('已同步')
  server.sent.length = 0
  for (let passed = 0; passed < 15_000; passed += 200) {
    vi.advanceTimersByTime(200)
    await turns()
  }
  expect(server.paths()).toContain('delta')
})

const remoteRow = () => ({
  id: 'r',
  book_id: 'book-1',
  type: 'INCOME',
  amount: '1.00',
  amount_minor: 100,
  currency: 'CNY',
  trans_date: '2024-05-06',
  version: 1,
})

test('a sign-out in the middle of a push ends it without a word', async () => {
  await createTransaction(LUNCH)
  const reply = later()
  server.interrupt = ({ path }) => (path.endsWith('batch-push') ? reply.promise : undefined)
  const cycle = runSyncCycle()
  await until(() => pushes().length === 1)
  logout()
  reply.settle()
  expect(await cycle).toBe(false)
  expect(syncState.value).toBe('local')

  await signInHere()
  expect(await syncNow()).toBe(true)
  expect(server.feed).toHaveLength(1)
})

test('news that arrive after the sign-out do not reach the ledger of the next person', async () => {
  server.feed.push({
    seq: 1,
    entity_type: 'transaction',
    entity_id: 'r',
    action: 'CREATE',
    payload: remoteRow(),
  })
  const line = later()
  server.interrupt = ({ path }) => (path.endsWith('delta') ? line.promise : undefined)
  const cycle = runSyncCycle()
  await until(() => server.paths().includes('delta'))
  stopEngine()
  logout()
  await signInHere({ userId: 'user-2', token: 'token-2' })
  line.settle()
  expect(await cycle).toBe(false)
  expect(listBookRows()).toEqual([])
  expect(getSyncCursor()).toBe(0)
})

test('an answer about changes that were never sent settles none of them', async () => {
  await createTransaction(LUNCH)
  server.interrupt = async ({ path }) => {
    if (!path.endsWith('batch-push')) return undefined
    server.interrupt = undefined
    await createTransaction({ ...LUNCH, notes: '晚饭' })
    await createTransaction({ ...LUNCH, notes: '夜宵' })
    const [, dinner, snack] = listOutbox().map(({ sync_id }) => sync_id)
    const rejected = [{ sync_id: snack, code: 'INVALID', message: '不收' }]
    return { data: { processed_sync_ids: [dinner], rejected } }
  }
  await runSyncCycle()
  expect(listOutbox().map(({ state }) => state)).toEqual(['PENDING', 'PENDING', 'PENDING'])
  expect(await syncNow()).toBe(true)
  expect(server.feed.map(({ payload }) => payload.notes)).toEqual(['午饭', '晚饭', '夜宵'])
})

test('another book starts unknown, and its own time of the last sync comes back with it', async () => {
  const time = lastSyncedAt.value
  setActiveBook('book-2')
  expect([lastSyncedAt.value, syncState.value]).toEqual(['从未', 'local'])
  server.interrupt = lineCut
  setActiveBook('book-1')
  await until(() => lastSyncedAt.value === time)

  vi.setSystemTime(Date.now() + 4 * 24 * 3_600_000)
  showLastSynced()
  expect(lastSyncedAt.value).toMatch(/^\d+月\d+日 \d\d:\d\d$/)
})

test('two edits of one record arrive in their order', async () => {
  const { id } = await createTransaction(LUNCH)
  await updateTransaction(id, { notes: '晚饭' })
  await updateTransaction(id, { notes: '夜宵' })
  while (listOutbox().length) await syncNow()
  expect(server.feed.map(({ payload }) => payload.notes)).toEqual(['午饭', '晚饭', '夜宵'])
  expect(listBookRows()).toMatchObject([{ notes: '夜宵', sync_status: 'synced', version: 3 }])
})
