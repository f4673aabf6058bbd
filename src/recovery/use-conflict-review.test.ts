/*
 * Tests the review of conflicting changes with the server requests, the sync engine and the stored
 * conflicts replaced by mocks. Opening the review lists the groups, selects the first and reads
 * the server's snapshot; a test then prepares, confirms, selects or unlocks and looks at the refs.
 * What matters most is the order of answers: snapshots that change between preview and
 * confirmation, replies that come late, and a scope that is stopped while work goes on.
 */
import { Failure } from '@/base/failure'
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref, type EffectScope } from 'vue'
import { fetchRecoverySnapshot } from '@/link/sync/recovery-requests'
import { syncNow } from '@/link/sync/sync-engine'
import { emptyDevice, later, signInHere } from '@/link/test-household'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { setActiveBook } from '@/storage/active-book'
import type { ConflictPlan } from '@/storage/conflicts/conflict-plans'
import { reconcileStaleDispatch } from '@/storage/delivery'
import { applyConflictPlan, loadConflictGroups, prepareConflictPlan } from '@/storage/settle-conflicts'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { dinner, groupOf, refused, snapshotOf } from './test-conflict'
import { useConflictReview, type ConflictReviewState } from './use-conflict-review'

/**
 * Mock factories run before the imports of this module, so they can only reach something hoisted
 * like them. The ref itself needs vue and is put in before each test; the factory reads it when
 * the review asks for the status.
 */
const here = vi.hoisted(() => ({ online: undefined as unknown as { value: boolean } }))

vi.mock('@/link/sync/recovery-requests', () => ({ fetchRecoverySnapshot: vi.fn() }))
vi.mock('@/link/sync/sync-requests', () => ({ fetchMutationStatus: vi.fn() }))
vi.mock('@/link/sync/sync-engine', () => ({ syncNow: vi.fn(async () => false) }))
vi.mock('@/link/sync/sync-status', () => ({ useSyncStatus: () => ({ isOnline: here.online }) }))
vi.mock('@/storage/delivery', () => ({
  reopenUnverifiedConflictReviews: vi.fn(async () => 0),
  reconcileStaleDispatch: vi.fn(async () => ({ acked: ['a'], released: [], cancelled: [], blocked: [] })),
}))
vi.mock('@/storage/settle-conflicts', () => ({
  loadConflictGroups: vi.fn(),
  prepareConflictPlan: vi.fn(),
  applyConflictPlan: vi.fn(),
}))

const group = groupOf([refused({ intent: { amount: '98.00' } })])
const plan = { plan_id: 'plan' } as ConflictPlan
/**
 * Leaving the room is played by stopping the scope, which runs the review's own clean-up.
 */
const close = vi.fn(() => scope.stop())
let scope: EffectScope
let review: ConflictReviewState

beforeEach(async () => {
  // This forgets the calls but not the answers that a test has set, so the usual answers are given
  // again below.
  vi.clearAllMocks()
  emptyDevice()
  await signInHere({ bookId: 'home' })
  here.online = ref(true)
  vi.mocked(loadConflictGroups).mockResolvedValue([group])
  // Each call makes a new object, so the review has to compare what snapshots say and not whether
  // they are the same object.
  vi.mocked(fetchRecoverySnapshot).mockImplementation(async () => snapshotOf([dinner()]))
  vi.mocked(prepareConflictPlan).mockResolvedValue(plan)
  vi.mocked(applyConflictPlan).mockResolvedValue({
    receipt_id: 'plan',
    replayed: false,
    inserted: 0,
    new_sync_ids: ['new'],
  })
})
afterEach(() => scope.stop())

/**
 * The review registers watchers and a clean-up, which need a scope to belong to. It starts its
 * first listing by itself, and the flush lets that and the first reading finish.
 */
async function open() {
  scope = effectScope()
  review = scope.run(() => useConflictReview('home', close))!
  await flushPromises()
}

test('a decision is shown first and done once it is confirmed', async () => {
  await open()
  await review.prepare('RESUBMIT_LOCAL')
  expect(review.plan.value).toBe(plan)
  expect(applyConflictPlan).not.toHaveBeenCalled()

  // Confirming ends with a new listing, which now finds nothing left. The message of success was
  // set before it and has to outlast it.
  vi.mocked(loadConflictGroups).mockResolvedValue([])
  await review.confirm()
  expect(applyConflictPlan).toHaveBeenCalledExactlyOnceWith({ ...plan, snapshot: snapshotOf([dinner()]) })
  expect(review.groups.value).toEqual([])
  expect(review.success.value).toBe('已生成 1 项新操作，等待同步；原始操作保留在归档中。')
})

test('what others record meanwhile is no reason to decide anew, also when it arrives just before the deed', async () => {
  const account = { id: 'cash', name: '现金' }
  // The balance and latest_seq change with each answer; neither counts when two snapshots are
  // compared.
  const busyBook = (seq: number) =>
    snapshotOf([dinner()], { accounts: [{ ...account, current_balance: seq }], latest_seq: seq })
  let seq = 7
  vi.mocked(fetchRecoverySnapshot).mockImplementation(async () => busyBook(seq++))
  await open()
  await review.prepare('ADOPT_SERVER')
  // The review looks at the code, not the words, to decide whether to try once more.
  const outrun = Object.assign(new Failure('恢复快照早于当前同步观察点'), { code: 'STALE_RECOVERY_PLAN' })
  vi.mocked(applyConflictPlan).mockRejectedValueOnce(outrun)
  await review.confirm()
  expect(review.success.value).toContain('已采用云端现状')
  // Opening read 7. The first try asked again and got 8, was outrun, and the second try got 9.
  // Each try hands over the snapshot it has just fetched, not the one from the preview.
  expect(vi.mocked(applyConflictPlan).mock.calls).toEqual(
    [8, 9].map((now) => [{ ...plan, snapshot: busyBook(now) }]),
  )
})

// The transactions are equal in each case, so the refusal can only come from the field named here.
test.each<[string, Partial<RecoverySnapshot>]>([
  ['the rights', { capabilities: { view: true, edit: false, delete: false } }],
  ['an account', { accounts: [{ id: 'cash', name: '现金' }] }],
  ['a category', { categories: [{ id: 'food', name: '餐饮', type: 'EXPENSE' }] }],
])('nothing is done when %s changed since the preview', async (_, change) => {
  await open()
  await review.prepare('ADOPT_SERVER')
  vi.mocked(fetchRecoverySnapshot).mockResolvedValue(snapshotOf([dinner()], change))
  await review.confirm()
  expect(review.error.value).toContain('云端流水、权限或引用已变化')
  expect(applyConflictPlan).not.toHaveBeenCalled()
})

test('nothing is done when the server has changed since the preview', async () => {
  await open()
  await review.prepare('ADOPT_SERVER')
  vi.mocked(fetchRecoverySnapshot).mockResolvedValue(snapshotOf([dinner({ amount: '77.00', version: 3 })]))
  await review.confirm()
  expect(applyConflictPlan).not.toHaveBeenCalled()
  expect(review.error.value).toContain('云端流水、权限或引用已变化')
  expect(review.plan.value).toBeUndefined()
  // The new answer was taken in before the failure was thrown. A failed request clears only the
  // snapshot it started with, so this newer one stays for the person to read.
  expect(review.snapshot.value?.transactions[0]?.amount).toBe('77.00')
})

test('a refused confirmation asks for the state of the server anew', async () => {
  await open()
  await review.prepare('ADOPT_SERVER')
  // Here the fetched snapshot equals the preview and isn't taken in, so the failure clears the old
  // one. Without a snapshot nothing can be adopted until the server is asked again. The failure
  // has no code, so there is no second try.
  vi.mocked(applyConflictPlan).mockRejectedValue(new Failure('冲突组已被其他标签页修改'))
  await review.confirm()
  expect(review.error.value).toBe('冲突组已被其他标签页修改')
  expect(review.success.value).toBe('')
  expect([review.plan.value, review.snapshot.value, review.canAdopt.value]).toEqual([
    undefined,
    undefined,
    false,
  ])
})

test('only what was corrected goes into the plan', async () => {
  await open()
  // The amount comes from the intent of the change, the date and the notes from its payload.
  expect(review.corrections.value).toEqual({ amount: '98.00', trans_date: '2027-01-01', notes: '火锅' })
  review.correct('notes', '火锅和奶茶')
  review.correct('amount', '99')
  // Putting the first value back takes the amount out of the patch again.
  review.correct('amount', '98.00')
  await review.prepare('RESUBMIT_LOCAL')
  await review.prepare('ADOPT_SERVER')
  const patches = vi.mocked(prepareConflictPlan).mock.calls.map(([, , decision, patch]) => [decision, patch])
  // Adopting the server's version sends no patch, even though the corrected notes are still there.
  expect(patches).toEqual([
    ['RESUBMIT_LOCAL', { notes: '火锅和奶茶' }],
    ['ADOPT_SERVER', undefined],
  ])
})

test('a late answer counts neither after another choice nor in another book', async () => {
  const other = groupOf([refused({ payload: dinner({ id: 'tea' }) })], { key: 'tea', entity_ids: ['tea'] })
  vi.mocked(loadConflictGroups).mockResolvedValue([group, other])
  await open()
  const answers = [later<ReturnType<typeof snapshotOf>>(), later<ReturnType<typeof snapshotOf>>()]
  // Answers are handed out in the order of asking: the first goes to tea, the second to dinner.
  for (const { promise } of answers) vi.mocked(fetchRecoverySnapshot).mockReturnValueOnce(promise)
  void review.select('tea')
  void review.select('dinner')
  // The newer question is answered first. The answer about tea comes after it and must not replace
  // the dinner.
  answers[1]!.settle(snapshotOf([dinner({ notes: '对的' })]))
  answers[0]!.settle(snapshotOf([dinner({ id: 'tea' })]))
  await flushPromises()
  expect(review.snapshot.value?.transactions[0]?.notes).toBe('对的')

  const late = later<ReturnType<typeof snapshotOf>>()
  vi.mocked(fetchRecoverySnapshot).mockReturnValueOnce(late.promise)
  void review.select('tea')
  // Another book means another owner, which calls close and so stops the scope. Reading was under
  // way and is given up, so the late answer finds no taker.
  setActiveBook('travel')
  await flushPromises()
  late.settle(snapshotOf([dinner({ id: 'tea' })]))
  await flushPromises()
  expect(review.snapshot.value).toBeUndefined()
  expect(close).toHaveBeenCalledOnce()
})

test('whoever leaves reads that nothing could be unlocked', async () => {
  await open()
  // Set after opening, because the first listing asks for lost replies too and would use up this
  // failure, only warning of it.
  vi.mocked(reconcileStaleDispatch).mockRejectedValueOnce(new Failure('服务器没有回应'))
  const done = review.unlock()
  // Checking isn't given up when the scope stops. Its failure can no longer be shown in place, so
  // it goes to the global dialog.
  scope.stop()
  await done
  expect(globalDialog).toMatchObject({ visible: true, message: '服务器没有回应' })
})

test('offline there is a list but no decision; back online the server is asked', async () => {
  here.online.value = false
  await open()
  expect([review.groups.value.length, review.canAdopt.value]).toEqual([1, false])
  expect(fetchRecoverySnapshot).not.toHaveBeenCalled()
  // A group is already selected from the offline list, so the return of the connection starts a
  // new listing, this time with a reading.
  here.online.value = true
  await flushPromises()
  expect([review.canAdopt.value, review.canResubmit.value]).toEqual([true, true])
})

test('a change that still waits is not called unlocked', async () => {
  const locked = { ...group, can_resolve: false }
  vi.mocked(loadConflictGroups).mockResolvedValue([locked])
  await open()
  // A blocked change doesn't count as settled; only acked, released and cancelled ones do.
  const nothing = { acked: [], released: [], cancelled: [], blocked: ['a'] }
  vi.mocked(reconcileStaleDispatch).mockResolvedValue(nothing)
  await review.unlock()
  expect([review.success.value, review.error.value]).toEqual(['', expect.stringContaining('仍不能核对')])

  // It was sent, and the server has refused it.
  vi.mocked(syncNow).mockImplementation(async () => {
    vi.mocked(loadConflictGroups).mockResolvedValue([group])
    return false
  })
  await review.unlock()
  expect([review.success.value, review.error.value]).toEqual(['已完成云端状态核对并刷新。', ''])
})

test.each([
  ['a balance', { entity_type: 'account_adjust', action: 'CREATE' }, '请采用云端后在账户页面重新明确调账'],
  ['a category', { entity_type: 'category', action: 'DELETE' }, '请先采用云端，再重新删除'],
] as const)('%s can only be taken from the server, and the review says so', async (_, change, words) => {
  const { entity_type } = change
  // The type is given to the group as well as to the event, as the review decides by the type of
  // the group.
  vi.mocked(loadConflictGroups).mockResolvedValue([groupOf([refused(change)], { entity_type })])
  await open()
  expect([review.canAdopt.value, review.onlyServer.value]).toEqual([true, words])
})

// Both cases leave nothing to lay the change over: no row at all, or a row marked as deleted.
// Adopting stays possible.
test.each([
  ['never took', []],
  ['has deleted', [dinner({ is_deleted: 1 })]],
])('a record that the server %s can not be sent again, and the review says so', async (_, transactions) => {
  vi.mocked(fetchRecoverySnapshot).mockResolvedValue(snapshotOf(transactions))
  await open()
  expect([review.canAdopt.value, review.canResubmit.value]).toEqual([true, false])
  expect(review.onlyServer.value).toContain('再重新记一笔')
})

test('a list that can not be read is not an empty one', async () => {
  vi.mocked(loadConflictGroups).mockRejectedValueOnce(new Failure('本地账本暂时无法读取'))
  await open()
  // The list of groups is empty here as well, so isListed is what tells a failed reading from a
  // book without conflicts.
  expect([review.isListed.value, review.error.value]).toEqual([false, '本地账本暂时无法读取'])
  await review.reload()
  expect([review.isListed.value, review.error.value]).toEqual([true, ''])
})

test('who may not delete may not send a deletion again, but take what the server has', async () => {
  vi.mocked(loadConflictGroups).mockResolvedValue([groupOf([refused({ action: 'DELETE' })])])
  // The right to edit is there on purpose: a change that ends in a deletion asks for the right to
  // delete instead.
  const capabilities = { view: true, edit: true, delete: false }
  vi.mocked(fetchRecoverySnapshot).mockResolvedValue(snapshotOf([dinner()], { capabilities }))
  await open()
  expect([review.canAdopt.value, review.canResubmit.value]).toEqual([true, false])
})
