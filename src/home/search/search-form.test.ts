import { expect, test } from 'vitest'
import { deviceDate } from '@/ledger/calendar'
import { daysOf, filtersOf, newSearchForm, type SearchRange } from './search-form'

test.each<[SearchRange, string, string]>([
  ['ALL', '', ''],
  ['THIS_MONTH', '2027-02-01', '2027-02-28'],
  ['LAST_3_MONTHS', '2026-12-01', '2027-02-01'],
  ['THIS_YEAR', '2027-01-01', '2027-12-31'],
  ['CUSTOM', '2026-05-01', ''],
])('%s is from "%s" to "%s"', (range, first, last) => {
  // Five minutes after the turn of a month, by the clock of the device, wherever it is.
  const today = deviceDate(new Date(2027, 1, 1, 0, 5))
  expect(daysOf({ range, start: '2026-05-01', end: '' }, today)).toEqual([first, last])
})

test('the text is a keyword or one whole tag', () => {
  const form = { ...newSearchForm(), text: ' 旅行 ' }
  expect(filtersOf(form)).toMatchObject({ keyword: '旅行', type: 'ALL', source: 'local' })
  expect(filtersOf({ ...form, isTag: true })).toMatchObject({ tag: '旅行' })
})
