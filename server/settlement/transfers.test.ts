import { expect, test } from 'vitest'
import { evenOut } from './transfers'

test.each<[string, number[], number]>([
  ['one pays for two', [200, -100, -100], 2],
  ['two pairs', [70, -70, 30, -30], 2],
  ['where the largest would break two pairs apart', [60, 40, -30, -30, -40], 3],
  ['everybody has paid their part', [0, 0], 0],
  ['nobody', [], 0],
  ['more people than can be compared', Array.from({ length: 14 }, (_, at) => (at % 2 ? -10 : 10)), 7],
])('%s', (_, balances, count) => {
  const people = balances.map((balance, id) => ({ id: String(id), balance: BigInt(balance) }))
  const transfers = evenOut(people)
  expect(transfers).toHaveLength(count)
  const left = people.map(({ id, balance }) =>
    transfers.reduce((sum, { from, to, amount }) => {
      expect(amount).toBeGreaterThan(0n)
      return sum + (from === id ? amount : to === id ? -amount : 0n)
    }, balance),
  )
  expect(left).toEqual(people.map(() => 0n))
})
