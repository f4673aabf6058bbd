import type { Database } from '../../database/database'
import type { User } from '../../people/users'
import { pageOf } from '../../requests/pages'
import { isCalled } from '../people/find-people'

const USUAL_PAGE_SIZE = 10

interface Search {
  /** Knows what was typed as `@typed`, and as `@people` the ids of those who are called so. */
  query: string
  newest: string
  filters: Record<string, string | null>
}

/** A page of what a query finds, in the order of `newest`. */
export function findRows<Row>(
  database: Database,
  { query, newest, filters }: Search,
  question: { page?: number; page_size?: number; search?: string },
  isUnlocked: boolean,
) {
  const typed = (question.search ?? '').trim().toLowerCase()
  const people = database
    .all<User>('SELECT * FROM people')
    .filter((user) => isCalled(user, typed, isUnlocked))
  const values = { ...filters, typed, people: JSON.stringify(people.map(({ id }) => id)) }

  const { total } = database.get<{ total: number }>(`SELECT count(*) AS total FROM (${query})`, values)!
  const { page, total_pages, page_size, start } = pageOf(total, { page_size: USUAL_PAGE_SIZE, ...question })
  const rows = database.all<Row>(`${query} ORDER BY ${newest} LIMIT @page_size OFFSET @start`, {
    ...values,
    page_size,
    start,
  })
  return { rows, total, page, total_pages }
}

/** Such as `66.7%`. */
export const share = (part: number, whole: number) => `${(whole && (part / whole) * 100).toFixed(1)}%`
