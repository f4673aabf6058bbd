import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { listen } from '@/platform/events'
import type { LocalStore } from './store/store'
import { idsOf, lunch, openTab, signIn } from './test-tab'

let userId = ''

beforeEach(() => {
  userId = signIn()
})

const putRow = (store: LocalStore, row: ReturnType<typeof lunch>) =>
  store.transaction(['transactions'], 'readwrite', (transaction) => transaction.put('transactions', row))

/** What the browser tells the other pages when one of them writes into the local storage. */
const storageEvent = (key: string) => window.dispatchEvent(new StorageEvent('storage', { key }))

test('a saved record is in the views, and there again after a reload', async () => {
  const tab = await openTab()
  const event = await tab.enqueueMutation('CREATE', lunch('a'))
  expect(tab.getActiveRow('a')).toMatchObject({ amount_minor: 1250, sync_status: 'pending' })
  expect(tab.listOutbox()).toEqual([event])
  expect(tab.countSendableEvents()).toBe(1)

  const reloaded = await openTab()
  expect(reloaded.isRepositoryHydrated()).toBe(false)
  await reloaded.ensureRepositoryReady()
  expect(reloaded.isRepositoryHydrated()).toBe(true)
  expect(idsOf(reloaded.listBookRows())).toEqual(['a'])
})

test('a failed write leaves nothing behind and does not stop the next', async () => {
  const tab = await openTab()
  const refused = tab.enqueueMutation('CREATE', lunch('a', { amount: '1.234' }))
  const accepted = tab.enqueueMutation('CREATE', lunch('b'))
  await expect(refused).rejects.toThrow()
  await accepted
  expect(idsOf(tab.listBookRows())).toEqual(['b'])
  expect(tab.listOutbox()).toHaveLength(1)
})

test('a write whose refresh fails counts as done, and the memory catches up', async () => {
  const tab = await openTab()
  const read = vi.spyOn(IDBObjectStore.prototype, 'get')
  await tab.mutateWithStore(async (store) => {
    await putRow(store, lunch('a'))
    read.mockImplementation(() => {
      throw new Failure('磁盘错误')
    })
  })
  read.mockRestore()
  await tab.ensureRepositoryReady()
  expect(idsOf(tab.listBookRows())).toEqual(['a'])
})

test('an opening that failed is tried anew by the next one who needs the ledger', async () => {
  const tab = await openTab()
  const refuse = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new Failure('没有权限')
  })
  await expect(tab.ensureRepositoryReady()).rejects.toThrow('没有权限')
  refuse.mockRestore()
  await tab.ensureRepositoryReady()
  expect(tab.isRepositoryHydrated()).toBe(true)
})

test('a sign-out in the middle of a write ends the session; the record is there after the next login', async () => {
  const tab = await openTab()
  await tab.ensureRepositoryReady()
  const write = tab.mutateWithStore(async (store) => {
    await putRow(store, lunch('a'))
    localStorage.removeItem('cq_token')
    window.dispatchEvent(new Event('auth:logout'))
  })
  const waiting = tab.enqueueMutation('CREATE', lunch('b'))
  await expect(write).rejects.toThrow('账号已切换，已取消旧账号操作')
  await expect(waiting).rejects.toThrow('账号已切换，已取消旧账号操作')
  expect(tab.listBookRows('home')).toEqual([])
  await expect(tab.withSessionStore(() => 1)).rejects.toThrow('请登录后再使用离线账本')

  signIn(userId, 'local-session:again')
  await tab.ensureRepositoryReady()
  expect(idsOf(tab.listBookRows())).toEqual(['a'])
})

test('a new login of the same person in the middle of a write takes nothing from it', async () => {
  const tab = await openTab()
  await tab.ensureRepositoryReady()
  await tab.mutateWithStore(async (store) => {
    await putRow(store, lunch('a'))
    signIn(userId, 'local-session:again')
    storageEvent('cq_token')
  })
  expect(idsOf(tab.listBookRows())).toEqual(['a'])
})

test('each user sees the own ledger only', async () => {
  const tab = await openTab()
  await tab.enqueueMutation('CREATE', lunch('a'))
  const identity = tab.captureIdentity()
  expect(tab.isIdentityCurrent(identity)).toBe(true)

  const other = crypto.randomUUID()
  signIn(other)
  expect(tab.isIdentityCurrent(identity, false)).toBe(false)
  await tab.ensureRepositoryReady()
  expect(tab.listBookRows()).toEqual([])

  signIn(userId)
  await tab.ensureRepositoryReady()
  expect(idsOf(tab.listBookRows())).toEqual(['a'])
})

test('who asks is known before the ledger opens, and is the same afterwards', async () => {
  const tab = await openTab()
  const open = vi.spyOn(indexedDB, 'open')
  const identity = tab.captureIdentity()
  expect(open).not.toHaveBeenCalled()
  await tab.ensureRepositoryReady()
  expect(tab.isIdentityCurrent(identity)).toBe(true)
  tab.resetRepositorySession()
  expect(tab.isIdentityCurrent(identity, false)).toBe(false)
})

test('two tabs show each record at once and read only what was touched', async () => {
  const [here, there] = [await openTab(), await openTab()]
  await Promise.all([here.ensureRepositoryReady(), there.ensureRepositoryReady()])
  const readingAll = vi.spyOn(IDBObjectStore.prototype, 'getAll')
  const heard = vi.fn()
  onTestFinished(listen('sync:outbox_changed', ({ detail }) => heard(detail)))

  const { sync_id } = await here.enqueueMutation('CREATE', lunch('a'))
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2))
  expect(idsOf(there.listBookRows())).toEqual(['a'])
  expect(there.listOutbox()).toHaveLength(1)
  expect(heard).toHaveBeenLastCalledWith(
    expect.objectContaining({ count: 1, row_keys: [['home', 'a']], sync_ids: [sync_id] }),
  )
  expect(readingAll).not.toHaveBeenCalled()
})

test('a tab that writes learns what another one has queued, also before it is told', async () => {
  const [one, two] = [await openTab(), await openTab()]
  await Promise.all([one.ensureRepositoryReady(), two.ensureRepositoryReady()])
  const tell = vi.spyOn(BroadcastChannel.prototype, 'postMessage').mockReturnValue()
  await one.enqueueMutation('CREATE', lunch('a'))
  await two.enqueueMutation('CREATE', lunch('b'))
  tell.mockRestore()
  expect(two.listOutbox()).toMatchObject([{ payload: { id: 'a' } }, { payload: { id: 'b' } }])
})

test('a tab takes in another book in silence', async () => {
  const [here, there] = [await openTab(), await openTab()]
  await there.ensureRepositoryReady()
  const heard = vi.fn()
  onTestFinished(listen('sync:delta_applied', heard))
  await here.mutateWithStore(async (store) => {
    await putRow(store, lunch('a', { book_id: 'trip' }))
  })
  here.broadcastSyncMessage('delta_applied', {
    book_id: 'trip',
    latest_seq: 1,
    row_keys: [['trip', 'a']],
    sync_ids: [],
  })
  await vi.waitFor(() => expect(idsOf(there.listBookRows('trip'))).toEqual(['a']))
  expect(heard).not.toHaveBeenCalled()
})

test('a tab follows the book that another one chose, and says so', async () => {
  const tab = await openTab()
  const identity = tab.captureIdentity()
  const heard = vi.fn()
  onTestFinished(listen('sync:book_changed', ({ detail }) => heard(detail)))
  localStorage.setItem(`cq_active_book_${userId}`, 'trip')
  storageEvent(`cq_active_book_${userId}`)
  storageEvent('cq_active_book_somebody')
  expect(heard.mock.calls).toEqual([[{ user_id: userId, book_id: 'trip' }]])
  expect(tab.isIdentityCurrent(identity)).toBe(false)
  expect(tab.isIdentityCurrent(identity, false)).toBe(true)

  tab.setActiveBook('trip')
  expect(heard).toHaveBeenCalledOnce()
  expect(() => tab.setActiveBook('default')).toThrow('请联网选择有效账本后再记账')
  await expect(tab.enqueueMutation('CREATE', lunch('a'))).rejects.toThrow(
    '账本尚未就绪或已切换，请联网加载账本后重试',
  )
})

test('a login changed by another tab locks this one', async () => {
  const tab = await openTab()
  await tab.enqueueMutation('CREATE', lunch('a'))
  const locked = vi.fn()
  onTestFinished(listen('cq:vault-locked', locked))
  localStorage.removeItem('cq_token')
  storageEvent('cq_token')
  expect(locked).toHaveBeenCalledOnce()
  expect(tab.listBookRows('home')).toEqual([])
})
