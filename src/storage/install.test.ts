/*
 * Checks what a page does when the day changes or when the browser puts it away and brings it
 * back. The page events are dispatched by hand, some of them in the midst of a write or right
 * after its commit. What counts is whether the write is reported as failed or as uncertain, and
 * whether the page can read and write afterwards.
 */
import { expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { deviceDate } from '@/ledger/calendar'
import { installRepository } from './install'
import { live } from './live'
import { LocalStore } from './store/store'
import { forgetTransactions } from './store/test-ledger'
import { idsOf, lunch, openTab, signIn } from './test-tab'

const NOT_SAVED = '本地保存未完成，请重试'

test('a page left open over midnight says today of the new day', async () => {
  // Month 11 is December, so the clock starts thirty seconds before the new year.
  vi.useFakeTimers({ now: new Date(2027, 11, 31, 23, 59, 30) })
  const leave = installRepository()
  const days: string[] = []
  const unwatch = watch(
    live(() => deviceDate()),
    (day) => days.push(day),
  )
  // The minute's timer looks at 00:00:30, 00:01:30 and 00:02:30. The first look finds a new day
  // and the others find it known, so one day is pushed.
  await vi.advanceTimersByTimeAsync(3 * 60_000)
  unwatch()
  leave()
  vi.useRealTimers()
  expect(days).toEqual(['2028-01-01'])
})

const leave = () => void window.dispatchEvent(new Event('pagehide'))
/**
 * Without `persisted` the page counts as freshly loaded, and the handler does nothing.
 */
const comeBack = () => window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))

/** Two pages of one person: one that can be left in the midst of a write, and the ledger as another has it. */
async function openPages() {
  const userId = signIn()
  const page = await openTab()
  await page.ensureRepositoryReady()
  const write = (id: string, meanwhile?: () => unknown) =>
    page.runInSessionQueue((store) => put(store, id, meanwhile))
  return { page, write, other: new LocalStore(userId) }
}

const put = (store: LocalStore, id: string, meanwhile?: () => unknown) =>
  store.transaction(['transactions'], 'readwrite', async (transaction) => {
    transaction.put('transactions', lunch(id))
    const read = transaction.get('transactions', ['home', id])
    // `leave` returns undefined, so the write then waits for its read; a promise returned by
    // `meanwhile` is awaited instead.
    await (meanwhile?.() ?? read)
  })

test('a page that one leaves holds up no other, and shows what they have written when it comes back', async () => {
  const { page, write, other } = await openPages()
  // The page goes away before the commit, so the row is not kept: `half` is missing from both
  // lists below.
  await expect(write('half', leave)).rejects.toThrow(NOT_SAVED)
  // Written while the first page is away, which would hang if that page still held the ledger.
  await put(other, 'elsewhere')
  comeBack()
  await vi.waitFor(() => expect(idsOf(page.listBookRows())).toEqual(['elsewhere']))
  await write('again')
  expect(idsOf(page.listBookRows()).sort()).toEqual(['again', 'elsewhere'])
})

/**
 * Keeps a write open for good, so that it can end in no other way than by the page's leaving.
 */
const never = new Promise(() => {})

test('a page goes on when it comes back, although the browser has forgotten its writes', async () => {
  const { page, write } = await openPages()
  const remember = forgetTransactions()
  // Leaving and coming back both happen inside the write, while it is still unfinished. It must
  // fail all the same, or the session queue would stay blocked for `next`.
  const forgotten = write('forgotten', () => {
    leave()
    remember()
    comeBack()
    return never
  })
  await expect(forgotten).rejects.toThrow(NOT_SAVED)
  await write('next')
  expect(idsOf(page.listBookRows())).toEqual(['next'])
})

test('whoever leaves while a write lands is asked to look whether it did', async () => {
  const { page, write } = await openPages()
  const remember = forgetTransactions()
  // Taken before the spy replaces it, so that the real commit can still be called.
  const { commit } = IDBTransaction.prototype
  // The commit is requested first and the page left right after, so the row may be in the ledger
  // although its result never arrives. The mock serves one commit; later ones are real.
  vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementationOnce(function (this: IDBTransaction) {
    commit.call(this)
    leave()
    remember()
    comeBack()
  })
  // Saying that nothing was saved could be false here and lead to a second entry, so the message
  // asks the person to check first.
  await expect(write('perhaps')).rejects.toThrow('离开页面时没有等到保存的结果，请先核对，再决定是否重试')
  await page.ensureRepositoryReady()
})
