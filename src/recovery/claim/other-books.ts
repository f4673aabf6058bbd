import type { Book } from '@/ledger/types'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecoveryPackage } from '../package/recovery-package'
import { listInSidecars } from '../package/sidecars'

/** A book of which a package has changes that never got an answer. */
export interface OtherBook {
  id: string
  name: string
  changes: number
  /** The person is no longer in it. */
  is_left: boolean
}

/** All but the active one, also those that their owner had left. `books` are those that this device knows. */
export function otherBooks(
  opened: Pick<RecoveryPackage, 'data' | 'sidecars' | 'user_key'>,
  activeId: string,
  books: Book[],
): OtherBook[] {
  const { data } = opened
  const archived = data.recovery_archive.filter(({ id }) => id.startsWith('left:'))
  const events: OutboxEvent[] = [...data.outbox_events, ...archived.flatMap((left) => left.events ?? [])]
  const listed = listInSidecars<Book>(opened, 'cq_cached_books')
  const names = new Map([...listed, ...books].map(({ id, name }) => [id, name]))
  const others = new Set(events.map(({ book_id }) => book_id).filter((id) => id !== activeId))
  return [...others].map((id) => ({
    id,
    name: names.get(id) || '已离开的账本',
    changes: events.filter(({ book_id }) => book_id === id).length,
    is_left: !books.some((book) => book.id === id),
  }))
}
