import { expect, test } from 'vitest'
import { dailyYieldOf, followTyping, readTyped, type TypedPosition } from './typed-figures'

test.each([
  ['1000', '1000'],
  ['1,000', '1000'],
  [' 12,345,678.90 ', '12345678.90'],
  ['-0.52', '-0.52'],
  ['1,00', undefined],
  ['12,34.5', undefined],
  ['2e3', undefined],
  ['1000元', undefined],
  ['12345678901', undefined],
  ['', undefined],
])('"%s" is read as %s', (typed, figure) => {
  expect(readTyped(typed)).toBe(figure)
})

test.each<[keyof TypedPosition, [string, string, string], [string, string, string]]>([
  ['holding_units', ['25516.97', '1', '25379.60'], ['25516.97', '0.994617', '25379.60']],
  ['holding_units', ['3', '0.335', ''], ['3', '0.335', '1.01']],
  ['total_cost', ['25,516.97', '1', '25379.60'], ['25,516.97', '0.994617', '25379.60']],
  ['total_cost', ['100', '1.5', ''], ['100', '1.5', '']],
  ['cost_price', ['100', '1.5', '90'], ['100', '1.5', '150']],
  ['cost_price', ['0', '1.5', '90'], ['0', '1.5', '90']],
])('typing %s in %o gives %o', (typed, [holding_units, cost_price, total_cost], expected) => {
  const position = { holding_units, cost_price, total_cost }
  followTyping(position, typed)
  expect([position.holding_units, position.cost_price, position.total_cost]).toEqual(expected)
})

test('a yearly yield tells what 10,000 earn in a day', () => {
  expect([dailyYieldOf('1.85'), dailyYieldOf('')]).toEqual(['0.5068', ''])
})
