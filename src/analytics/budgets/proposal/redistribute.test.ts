import { expect, test } from 'vitest'
import { redistribute } from './redistribute'

test.each([
  [1234, [600, 300, 100], [744, 370, 120]],
  [1500, [600, 300, 100], [900, 450, 150]],
  [1005, [300, 200, 500], [300, 200, 505]],
  [100, [50, 50, 1], [40, 50, 10]],
  [1000, [0, 0, 0], [340, 330, 330]],
  [20, [0, 0, 0, 0, 0], [10, 10, 10, 10, 10]],
  [1000, [], []],
])('%d over %j becomes %j', (overall, former, amounts) => {
  expect(redistribute(overall, former)).toEqual(amounts)
})
