import type { Book } from '@/ledger/types'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { LocalBookState } from '@/storage/conflicts/book-state'
import { claimedEventKey } from '@/storage/store/meta-keys'
import type { RecoveryPackage } from '../package/recovery-package'
import { listInSidecars } from '../package/sidecars'

/** Changes of a book in a package that never got an answer, and that the claim of the active book leaves alone. */
export interface OtherBook {
  id: string
  name: string
  changes: number
  /** The person had left it, though they may be in it again. */
  is_left: boolean
}

/** `books` are those that this device knows, and `claimed` the changes that it has taken from a package. */
export function otherBooks(
  opened: Pick<RecoveryPackage, 'data' | 'sidecars' | 'user_key'>,
  activeId: string,
  books: Book[],
  claimed = new Set<string>(),
): OtherBook[] {
  const { data } = opened
  const isHere = ({ book_id }: OutboxEvent) => books.some(({ id }) => id === book_id)
  const waiting = data.outbox_events.filter(
    ({ book_id, sync_id }) => book_id !== activeId && !claimed.has(sync_id),
  )
  const archived = data.recovery_archive.filter(({ id }) => id.startsWith('left:'))
  const left = [
    ...waiting.filter((event) => !isHere(event)),
    ...archived.flatMap(({ events = [] }) => events),
  ]

  const listed = listInSidecars<Book>(opened, 'cq_cached_books')
  const names = new Map([...listed, ...books].map(({ id, name }) => [id, name]))
  const countByBook = (events: OutboxEvent[], is_left: boolean): OtherBook[] =>
    [...new Set(events.map(({ book_id }) => book_id))].map((id) => ({
      id,
      name: names.get(id) || '已离开的账本',
      changes: events.filter(({ book_id }) => book_id === id).length,
      is_left,
    }))
  return [...countByBook(waiting.filter(isHere), false), ...countByBook(left, true)]
}

export function claimedHere({ meta }: LocalBookState): Set<string> {
  const family = claimedEventKey('')
  return new Set(meta.flatMap(({ key }) => (key.startsWith(family) ? key.slice(family.length) : [])))
}
