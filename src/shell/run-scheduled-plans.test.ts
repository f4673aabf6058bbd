import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runDuePlans } from '@/link/plans/run-plans'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { createDisposables } from '@/platform/disposables'
import { setActiveBook } from '@/storage/active-book'
import { tellChange } from '@/storage/live'
import { refreshLoginState } from './login-state'
import { followScheduledPlans } from './run-scheduled-plans'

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
