import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { countSendableEvents } from '@/storage/outbox'
import { checkActiveNotifications } from './notices'
import { refreshAllViews } from './refresh-views'
import { syncSkinWithCloud } from './skin/use-skin'

vi.mock('@/storage/outbox')
vi.mock('./skin/use-skin')
vi.mock('./notices')
vi.mock('./errands')

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test.each([
  ['a quick line', 2_000],
  ['a slow one', 20_000],
])('on %s a saved record and its sync ask for the skin and for notices once', async (_line, sentAfter) => {
  vi.mocked(syncSkinWithCloud).mockClear()
  vi.mocked(checkActiveNotifications).mockClear()
  vi.mocked(countSendableEvents).mockReturnValue(1)
  refreshAllViews()
  vi.advanceTimersByTime(sentAfter)
  vi.mocked(countSendableEvents).mockReturnValue(0)
  refreshAllViews()
  vi.advanceTimersByTime(1_000)
  refreshAllViews()
  vi.runAllTimers()
  expect(syncSkinWithCloud).toHaveBeenCalledOnce()
  await vi.dynamicImportSettled()
  expect(checkActiveNotifications).toHaveBeenCalledOnce()
})
