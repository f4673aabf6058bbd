import { expect, test } from 'vitest'
import { straightPath } from '@/ui/charts/curve'
import { placeTrend } from './trend-line'

test.each([
  [[], ''],
  [[5], 'M 160 20'],
  [[0, 0], 'M 10 85 L 310 85'],
  [[0, 70], 'M 10 85 L 310 20'],
  [[-100, 0, 100], 'M 10 85 L 160 52.5 L 310 20'],
])('amounts of %j are drawn as %s', (amounts, path) => {
  const trend = amounts.map((amount) => ({ date_label: '', amount }))
  expect(straightPath(placeTrend(trend))).toBe(path)
})
