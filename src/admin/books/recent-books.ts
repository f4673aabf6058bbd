import { getUserKey } from '@/platform/app-storage'
import { recall, remember } from '@/platform/remember'
import { ALL_BOOKS } from './use-book-choice'

const MOST_RECENT = 4
const LONGEST_ID = 128

const keyOfOperator = () => `cq_admin_recent_books:u:${encodeURIComponent(getUserKey())}`

/** The books that this operator chose last in this browser, the latest first. */
export function readRecentBooks(): string[] {
  try {
    const stored: unknown = JSON.parse(recall(keyOfOperator()) ?? '[]')
    return Array.isArray(stored) ? [...new Set(stored.filter(isBookId))].slice(0, MOST_RECENT) : []
  } catch {
    return []
  }
}

export function noteRecentBook(id: string) {
  if (id === ALL_BOOKS.id) return
  const recent = [...new Set([id, ...readRecentBooks()])].slice(0, MOST_RECENT)
  remember(keyOfOperator(), JSON.stringify(recent))
}

const isBookId = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= LONGEST_ID && value !== ALL_BOOKS.id
