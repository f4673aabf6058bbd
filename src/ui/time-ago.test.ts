import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatTimeAgo } from './time-ago'

beforeEach(() => vi.useFakeTimers({ now: new Date('2026-05-05T12:00:00') }))
afterEach(() => vi.useRealTimers())

test.each([
  ['2026-05-05T12:30:00', '刚刚'],
  ['2026-05-05T11:59:01', '刚刚'],
  ['2026-05-05T11:00:01', '59分钟前'],
  ['2026-05-04T13:05:00', '今天 13:05'],
  ['2026-05-03T12:05:00', '昨天 12:05'],
  ['2026-05-03T12:00:00', '05-03 12:00'],
  ['2025-05-05T12:00:00', new Date('2025-05-05T12:00:00').toLocaleDateString()],
  ['', ''],
  [undefined, ''],
  ['soon', ''],
])('%s reads %s', (time, text) => expect(formatTimeAgo(time)).toBe(text))
