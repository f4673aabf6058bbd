import { expect, test } from 'vitest'
import { formatLocalDate } from './calendar'
import { groupEntriesByDay } from './day-groups'
import type { TransactionRow } from './types'

const row = (id: string, fields: Partial<TransactionRow>): TransactionRow => ({
  id,
  book_id: 'b1',
  type: 'EXPENSE',
  amount: 0,
  trans_date: '2024-05-06',
  ...fields,
})

test('records fall into days with exact totals', () => {
  const days = groupEntriesByDay([
    row('1', { amount_minor: 10, trans_time: '08:00:00' }),
    row('2', { type: 'TRANSFER', amount_minor: 99, trans_date: '2024-05-05' }),
    row('3', { amount_minor: 20, trans_time: '09:00:00' }),
    row('4', { type: 'INCOME', amount_minor: 1250, trans_time: '07:00:00' }),
  ])
  expect(days).toMatchObject([
    {
      date_str: '2024-05-06',
      display_date: '05月06日',
      weekday: '星期一',
      total_expense: 0.3,
      total_income: 12.5,
    },
    { date_str: '2024-05-05', weekday: '星期日', total_expense: 0, total_income: 0 },
  ])
  expect(days.map((day) => day.items.map(({ id }) => id))).toEqual([['3', '1', '4'], ['2']])
})

test('a record without a day is shown today', () => {
  expect(groupEntriesByDay([row('1', { trans_date: '' })])[0]?.date_str).toBe(formatLocalDate())
})
