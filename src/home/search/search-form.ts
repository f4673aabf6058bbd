import { deviceDate } from '@/ledger/calendar'
import type { SearchFilters } from '@/link/search'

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
  const text = form.text.trim()
  return {
    [form.isTag ? 'tag' : 'keyword']: text,
    type: form.type,
    source: form.source,
    page_size: 20,
    ...daysOf(form),
  }
}

/** The first and the last day, by the calendar of the device. */
export function daysOf({ range, start, end }: Pick<SearchForm, 'range' | 'start' | 'end'>, now = new Date()) {
  const year = now.getFullYear()
  const month = now.getMonth()
  if (range === 'THIS_MONTH') return between(new Date(year, month, 1), new Date(year, month + 1, 0))
  if (range === 'LAST_3_MONTHS') return between(new Date(year, month - 2, 1), now)
  if (range === 'THIS_YEAR') return between(new Date(year, 0, 1), new Date(year, 11, 31))
  if (range === 'CUSTOM') return { start_date: start || undefined, end_date: end || undefined }
  return {}
}

const between = (from: Date, to: Date) => ({ start_date: deviceDate(from), end_date: deviceDate(to) })
