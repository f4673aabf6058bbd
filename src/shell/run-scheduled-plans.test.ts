import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTurn } from '@/base/slices'
import { runDuePlans } from '@/link/plans/run-plans'
import { progress } from '@/link/sync/sync-status'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { tellChange } from '@/storage/live'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { refreshLoginState } from './login-state'
import { followScheduledPlans } from './run-scheduled-plans'

vi.mock('@/link/sync/sync-engine', () => ({ backgroundSyncTick: vi.fn() }))
vi.mock('@/link/plans/run-plans', () => ({ runDuePlans: vi.fn(async () => []) }))

beforeEach(() => vi.mocked(runDuePlans).mockClear())
afterEach(() => void vi.useRealTimers())

const runs = () => vi.mocked(runDuePlans).mock.calls.length

test('a page that stays in sight over midnight books the plans of the new day', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-12-31T23:59:00+08:00') })
  emptyDevice()
  answerRequests({})
  await signInHere()
  refreshLoginState()
  const scope = createDisposables()
  followScheduledPlans(scope)
  await until(() => runs() === 1)

  vi.setSystemTime(new Date('2028-01-01T00:00:30+08:00'))
  tellChange()
  await until(() => runs() > 1)
  scope.dispose()
  expect(runs()).toBe(2)
})

test('a book that is opened brings what is due in it', async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  refreshLoginState()
  const scope = createDisposables()
  followScheduledPlans(scope)
  await until(() => runs() === 1)
  setActiveBook('book-2')
  await until(() => runs() === 2)
  scope.dispose()
})

async function isToldAtReturn() {
  const former = runs()
  document.dispatchEvent(new Event('visibilitychange'))
  await until(() => runs() > former)
  await nextTurn()
  return globalDialog.visible
}

test('somebody reads once that a plan fails, and not before the server was heard', async () => {
  emptyDevice()
  await signInHere()
  refreshLoginState()
  vi.mocked(runDuePlans).mockImplementation(async () => {
    announce('scheduled:needs-review', { id: 'rent', title: '房租' })
    return []
  })
  const scope = createDisposables()
  followScheduledPlans(scope)
  await until(() => runs() === 1)
  expect(await isToldAtReturn()).toBe(false)
  progress.pulled = true
  expect(await isToldAtReturn()).toBe(true)
  expect(globalDialog.message).toContain('【房租】')
  cancelDialog()
  expect(await isToldAtReturn()).toBe(false)
  scope.dispose()
})
