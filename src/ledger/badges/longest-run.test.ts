import { expect, test } from 'vitest'
import { longestRun } from './longest-run'

test.each([
  [[], 0],
  [['2026-05-01'], 1],
  [['2026-02-27', '2026-02-28', '2026-03-01', '2026-03-03', '2026-03-04'], 3],
  [['2026-12-30', '2027-01-01', '2027-01-02'], 2],
  [['2026-12-31', '2027-01-01'], 2],
])('the longest run of %j is %i', (days, longest) => expect(longestRun(days)).toBe(longest))
