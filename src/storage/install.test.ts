import { expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { deviceDate } from '@/ledger/calendar'
import { installRepository } from './install'
import { live } from './live'

test('a page left open over midnight says today of the new day', async () => {
  vi.useFakeTimers({ now: new Date(2027, 11, 31, 23, 59, 30) })
  const leave = installRepository()
  const days: string[] = []
  const unwatch = watch(
    live(() => deviceDate()),
    (day) => days.push(day),
  )
  await vi.advanceTimersByTimeAsync(3 * 60_000)
  unwatch()
  leave()
  vi.useRealTimers()
  expect(days).toEqual(['2028-01-01'])
})
