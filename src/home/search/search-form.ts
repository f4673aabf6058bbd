import { deviceDate } from '@/ledger/calendar'
import { dayIn, monthAfter, monthOf } from '@/ledger/dates'
import type { SearchFilters } from '@/link/records/search'

export type SearchRange = 'ALL' | 'THIS_MONTH' | 'LAST_3_MONTHS' | 'THIS_YEAR' | 'CUSTOM'

/** What the person has typed and chosen. */
export interface SearchForm {
  text: string
  /** The text is one whole tag. */
  isTag: boolean
  type: 'ALL' | 'EXPENSE' | 'INCOME'
  range: SearchRange
  /** The person's own range, while they use one. */
  start: string
  end: string
  source: 'local' | 'cloud'
}

export const newSearchForm = (): SearchForm => ({
  text: '',
  isTag: false,
  type: 'ALL',
  range: 'ALL',
  start: '',
  end: '',
  source: 'local',
})

export function filtersOf(form: SearchForm): SearchFilters {
  const [start_date, end_date] = daysOf(form)
  const text = form.text.trim()
  return {
    [form.isTag ? 'tag' : 'keyword']: text,
    type: form.type,
    source: form.source,
    start_date,
    end_date,
    page_size: 20,
  }
}

type Range = Pick<SearchForm, 'range' | 'start' | 'end'>

/** By the calendar of the device. An empty day sets no limit. */
export function daysOf({ range, start, end }: Range, today = deviceDate()): [first: string, last: string] {
  const month = monthOf(today)
  const year = today.slice(0, 4)
  if (range === 'THIS_MONTH') return [`${month}-01`, dayIn(month, 31)]
  if (range === 'LAST_3_MONTHS') return [`${monthAfter(month, -2)}-01`, today]
  if (range === 'THIS_YEAR') return [`${year}-01-01`, `${year}-12-31`]
  return range === 'CUSTOM' ? [start, end] : ['', '']
}
