import { expect, test } from 'vitest'
import { periodName, thisMonth } from './budget-period'

test('a month of another year is told with its year', () => {
  const { year } = thisMonth()
  const names = [year, year - 1].map((shown) => periodName({ type: 'MONTH', year: shown, month: 12 }))
  expect(names).toEqual(['12月', `${year - 1}年12月`])
})
