/*
 * Takes old data all the way from backup text through preview to applying it, against a household
 * server that runs for the tests. Each test starts with a new owner who is signed in on an emptied
 * device. The cases then change the server, the outbox, the choices or the connection, and check
 * verdicts, plans and what ends up on the device.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fetchAccounts, fetchCategories, getCachedCategories } from '@/link/metadata/entry-metadata'
import { createTransaction } from '@/link/records/entries'
import { syncNow } from '@/link/sync/sync-engine'
import { emptyDevice, signInHere } from '@/link/test-household'
import { detectLegacyData } from '@/storage/old-data/old-data'
import { listOutbox } from '@/storage/outbox'
import { withSessionStore } from '@/storage/session'
import { requiredSeqKey } from '@/storage/store/meta-keys'
import { idsOf } from '@/storage/test-tab'
import { getActiveRow, listBookRows } from '@/storage/views'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { openDevice } from '../../../server/testing/device'
import { startHouseholdHere } from '../../../server/testing/household-here'
import type { Person } from '../../../server/testing/household'
import { invite, join } from '../../../server/testing/join-book'
import { OLD_ITEMS, oldDataFile, oldDataOf, plantOldData } from '../../../tests/old-data'
import { applyLegacyRecovery } from './apply-legacy-recovery'
import { parseLegacyBackup, writeLegacyBackup } from './legacy-backup'
import { noMappings } from './normalize-legacy-row'
import {
  prepareLegacyRecovery,
  type LegacyChoices,
  type LegacyRecoveryPreview,
} from './prepare-legacy-recovery'
import { useLegacyRecovery } from './use-legacy-recovery'

const SUPPER = { type: 'EXPENSE', amount: '30', trans_date: '2026-05-02' } as const
const LATEST = Number.MAX_SAFE_INTEGER

/**
 * One server serves the whole file. Tests stay apart because each registers its own owner.
 */
const household = await startHouseholdHere()

let owner: Person
let wallet: string

beforeEach(async () => {
  emptyDevice()
  owner = await household.register()
  await signInHere({ userId: owner.user.id, token: owner.token, bookId: owner.bookId })
  localStorage.setItem('cq_user', JSON.stringify({ id: owner.user.id, phone: owner.phone }))
  wallet = (await fetchAccounts())[0]!.id
  // Fills the cache that getCachedCategories reads later.
  await fetchCategories()
})

afterEach(() => vi.unstubAllGlobals())

/**
 * The old account wallet_02 is mapped by default, since otherwise records that name it would fail
 * as UNMAPPED.
 */
const choices = (more: Partial<LegacyChoices> = {}): LegacyChoices => ({
  bookId: owner.bookId,
  sourceBook: '',
  mappings: { ...noMappings(), accounts: { wallet_02: wallet } },
  ...more,
})

const preview = async (more?: Partial<LegacyChoices>, text = oldDataFile()) =>
  prepareLegacyRecovery(parseLegacyBackup(text), choices(more))

const verdicts = ({ rows }: LegacyRecoveryPreview) =>
  Object.fromEntries(rows.map(({ item, status, reason }) => [item.raw.id, `${status} ${reason}`]))

/**
 * An item without copies is known only by its changes, so its id comes from the payload of the
 * first.
 */
const idOf = ({ copies, changes }: (typeof OLD_ITEMS)[number]): string =>
  (copies[0] ?? ((changes[0] as { payload: object }).payload as any)).id

test('every old record says what becomes of it and why', async () => {
  await plantOldData(oldDataOf({ id: owner.user.id, phone: owner.phone }))
  const found = await preview({}, await writeLegacyBackup(true))
  expect(verdicts(found)).toEqual(
    Object.fromEntries(OLD_ITEMS.map((item) => [idOf(item), `${item.status} ${item.reason}`])),
  )
  // The same data read from a file must be judged just as it was when read from the device.
  expect(verdicts(await preview())).toEqual(verdicts(found))
})

test('what the server or this device knows is neither booked again nor overwritten', async () => {
  const server = await openDevice(owner)
  const same = server.record({ id: 'same' })
  const changed = server.record({ id: 'changed' })
  const gone = server.record({ id: 'gone' })
  const events = [same, changed, gone].map((row) => server.event('transaction', 'CREATE', row))
  await server.push(...events, server.event('transaction', 'DELETE', gone))
  // The preview syncs before it judges. With pushes failing, the supper stays in the outbox and
  // its record counts as open.
  failRequests('batch-push')
  const waiting = await createTransaction(SUPPER)

  const copies = [
    same,
    { ...changed, amount: '10.00', amount_minor: 1000 },
    gone,
    { ...waiting, amount: '9.00' },
  ]
  const { rows, plan } = await preview({}, fileOf(copies))
  expect(rows.map(({ status, reason }) => `${status} ${reason}`)).toEqual([
    'EXISTS 云端已有完全一致流水，未创建重复记账',
    'REVIEW 备份与云端事实有差异，请先人工核对；未覆盖云端金额或备注',
    'REVIEW 云端流水已删除；请在回收站明确恢复，不能用备份复活',
    'REVIEW 本机已有待同步或冲突操作，请在同步中心核对，不能跳过原操作覆盖恢复',
  ])
  // An EXISTS record would still give a row to write if this device lacked it, so this also shows
  // that 'same' is already here.
  expect(plan).toBeUndefined()
})

test('a confirmed preview adds everything once, in whichever tab it is confirmed again', async () => {
  // Both previews are made before either is applied, so they rest on the same revision and lead to
  // the same plan_id.
  const [one, other] = [await preview(), await preview()]
  const ready = OLD_ITEMS.filter(({ status }) => status === 'READY').map(idOf)
  const receipt = await applyLegacyRecovery(one)
  expect(receipt).toMatchObject({ replayed: false, inserted: ready.length })
  expect(await applyLegacyRecovery(other)).toEqual({ ...receipt, replayed: true })
  // The replay has queued nothing a second time.
  expect(listOutbox()).toHaveLength(ready.length)

  expect(await syncNow()).toBe(true)
  expect(idsOf(listBookRows()).sort()).toEqual(ready.sort())
  // Before the sync this plan was answered as a replay. After it the book has moved on, and the
  // evidence of the old preview no longer holds.
  await expect(applyLegacyRecovery(other)).rejects.toThrow('云端流水、权限或引用已变化，请重新预览后确认')
  const again = await preview()
  expect(again.rows.filter(({ status }) => status === 'EXISTS')).toHaveLength(ready.length)
  expect(again.plan).toBeUndefined()
})

test('whatever is recorded between the preview and the yes asks for a new preview', async () => {
  const seen = await preview()
  await createTransaction(SUPPER)
  await expect(applyLegacyRecovery(seen)).rejects.toMatchObject({ code: 'STALE_RECOVERY_PLAN' })
  // Only the supper waits; the refused plan left nothing behind.
  expect(listOutbox()).toHaveLength(1)
})

test('old data can go into a book that is not open', async () => {
  const bookId: string = (await owner.post('/api/books', { name: '旅行', currency: 'CNY' })).body.id
  const server = await openDevice(owner, bookId)
  const [account] = server.accounts
  const known = server.record({ id: 'known' })
  await server.push(server.event('transaction', 'CREATE', known))
  // Set as high as it goes before the import, whose plan carries the lower sequence of the
  // snapshot and must not replace it.
  await withSessionStore((store) =>
    store.trackedTransaction(['meta'], 'readwrite', ({ meta }) => meta.set(requiredSeqKey(bookId), LATEST)),
  )

  // The first copy is on the server but not on this device, so it comes in as a synced row. The
  // second is new and needs the mapping, so it becomes a pending event.
  const copies = [known, { ...known, id: 'new', account_id: 'wallet_02' }]
  const mappings = { ...noMappings(), accounts: { wallet_02: account!.id } }
  const receipt = await applyLegacyRecovery(await preview({ bookId, mappings }, fileOf(copies)))
  // Counts the new record alone, not the row that was only fetched.
  expect(receipt.inserted).toBe(1)
  expect(getActiveRow('known', bookId)).toMatchObject({ sync_status: 'synced', amount_minor: 1250 })
  const named = { account_id: account!.id, account_name: account!.name }
  expect(getActiveRow('new', bookId)).toMatchObject({ ...named, sync_status: 'pending', amount: 12.5 })
  expect(listOutbox()).toMatchObject([{ book_id: bookId, payload: named }])
  // Without a book id this lists the open book, which must stay untouched.
  expect(listBookRows()).toEqual([])
  // A sum that reaches less far than what is known already never counts as current again.
  const required = await withSessionStore((store) =>
    store.trackedTransaction(['meta'], 'readonly', ({ meta }) => meta.value(requiredSeqKey(bookId))),
  )
  expect(required).toBe(LATEST)
})

test('an old category that stood for spending and for income goes two ways', async () => {
  // Both copies share one old category id. Their type decides which of the two mappings is used.
  const used = { ...(OLD_ITEMS[3]!.copies[0] as object), category_id: 'cat_gift' }
  const copies = (['EXPENSE', 'INCOME'] as const).map((type) => ({ ...used, id: `gift-${type}`, type }))
  const [spent, earned] = [getCachedCategories('EXPENSE')[0]!.id, getCachedCategories('INCOME')[0]!.id]
  const categories = { EXPENSE: { cat_gift: spent }, INCOME: { cat_gift: earned } }
  const found = await preview({ mappings: { accounts: { wallet_02: wallet }, categories } }, fileOf(copies))
  expect(found.rows.map(({ row }) => row?.category_id)).toEqual([spent, earned])
})

test('records of several old books wait until one is chosen, and keep one id in their new book', async () => {
  // The same id in two books makes two items, because the book is part of the key.
  const copies = ['home', 'trip'].map((book_id) => ({ ...(OLD_ITEMS[3]!.copies[0] as object), book_id }))
  const open = await preview({}, fileOf(copies))
  expect(open.sourceBooks).toEqual(['home', 'trip'])
  expect(open.plan).toBeUndefined()
  expect(open.rows.map(({ reason }) => reason)).toEqual(
    Array(2).fill('来源包含多个账本，请先选择需要恢复的来源账本'),
  )
  // Run twice to show that the id depends on target, source book and old id alone. The numbers
  // themselves are not used.
  const chosen = await Promise.all([1, 2].map(() => preview({ sourceBook: 'trip' }, fileOf(copies))))
  const [id, again] = chosen.map(({ rows }) => rows[0]!.row!.id)
  expect(id).toMatch(/^r-[0-9a-f]{32}$/)
  expect(again).toBe(id)
})

test('whoever may only look at a book brings nothing into it', async () => {
  const guest = await household.register()
  await join(guest, await invite(owner, { default_role: 'viewer' }))
  emptyDevice()
  await signInHere({ userId: guest.user.id, token: guest.token, bookId: owner.bookId })
  const { rows, plan } = await preview()
  expect(rows[0]).toMatchObject({ status: 'REJECTED', reason: '当前账号没有目标账本的新增权限' })
  // Shows that no other row was let through either.
  expect(plan).toBeUndefined()
})

test('old data is found and read as it lies, and nothing is made where there is none', async () => {
  expect(await detectLegacyData()).toEqual({ total_records: 0, requires_owner_confirmation: false })
  // Opening a missing IndexedDB database would create it, so detection has to find out without
  // doing that.
  const names = (await indexedDB.databases()).map(({ name }) => name)
  expect(names).not.toContain('CoinQuillLocalDB')

  localStorage.setItem(`cq_local_tx_cache_${owner.user.id}`, '[{"id":"mine"}]')
  // Not valid JSON: it must count as nothing and must not spoil the list beside it.
  localStorage.setItem(`cq_offline_outbox_${owner.user.id}`, 'torn')
  expect(await detectLegacyData()).toEqual({ total_records: 1, requires_owner_confirmation: false })
  await plantOldData(oldDataOf({ id: owner.user.id, phone: owner.phone }))
  const all = OLD_ITEMS.flatMap(({ copies, changes }) => [...copies, ...changes])
  // Copies and changes are counted one by one, before grouping, so a record with one of each
  // counts twice.
  expect(await detectLegacyData()).toEqual({ total_records: all.length, requires_owner_confirmation: true })
  const { transactions, outbox } = parseLegacyBackup(await writeLegacyBackup(false))
  expect(transactions.length + outbox.length).toBeLessThan(all.length)

  // Written while the owner is still signed in, so the file carries their key. The next preview
  // compares it with the new user before it asks the server for anything.
  const file = parseLegacyBackup(await writeLegacyBackup(true))
  await signInHere({ userId: 'somebody-else' })
  await expect(prepareLegacyRecovery(file, choices())).rejects.toThrow('备份属于不同账号，请切回原账号后恢复')
})

test('a preview that fails is told where it was asked for, until something else is chosen', async () => {
  failRequests('recovery-snapshot')
  // The composable registers onScopeDispose, so it runs in a scope that the test can stop like a
  // page that is left.
  const page = effectScope()
  const { isOwner, choices: chosen, file, source, failure, look } = page.run(useLegacyRecovery)!
  // The bookId comes first, and its watcher resets the other two choices at once. They are
  // assigned after that and therefore stay.
  Object.assign(chosen, choices())
  await look()
  expect(failure.value).toContain('网络')
  isOwner.value = true
  // No tick is awaited: the watchers flush synchronously.
  expect(failure.value).toBe('')

  source.value = 'file'
  // Each character takes three bytes in UTF-8, so 2,097,152 of them make 6,291,456 bytes, above
  // the limit of 5,242,880.
  file.value = new File(['米'.repeat(2 ** 21)], '旧手机备份.json')
  expect(failure.value).toBe('备份超过 5 MiB，请拆分后再核对。')
  // The file stays chosen, but its size matters only while the source is a file.
  source.value = 'device'
  expect(failure.value).toBe('')

  const answer = look()
  // Stopped while the preview is under way: it must end as not done, without a dialog for a page
  // that is gone.
  page.stop()
  expect(await answer).toBe(false)
  expect(globalDialog.visible).toBe(false)
})

function fileOf(transactions: object[]) {
  // Names no user, so the account check of the preview lets it pass for anyone.
  return JSON.stringify({ app: 'Coin-Quill', scoped: { transactions } })
}

/** The line breaks for one kind of request. */
function failRequests(about: string) {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Kept before the stub takes its place; otherwise requests that should pass would call the stub
  // again without end.
  const { fetch } = globalThis
  // A rejected TypeError is how fetch reports a broken connection, as opposed to an answer with an
  // error status.
  vi.stubGlobal('fetch', (address: string, options: RequestInit) =>
    address.includes(about) ? Promise.reject(new TypeError('Failed to fetch')) : fetch(address, options),
  )
}
