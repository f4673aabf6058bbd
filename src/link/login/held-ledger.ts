import type { Book } from '@/ledger/types'
import { livesInPageOnly } from '@/platform/app-storage'
import { recall, remember } from '@/platform/remember'
import type { HeldLedger } from '@/protocol/people'
import { readCopiedList } from '../copies/local-copies'
import { readSignedInUser } from '../people/signed-in-user'

/** Whoever is not signed in has little to say. */
const MOST_BOOKS = 20

const keyOf = (phone: string) => `cq_ledger_of:${phone}`

/** Before somebody goes: their ledger stays here, and the server may have lost them when they come back. */
export function noteWhoseLedger() {
  const { id, phone } = readSignedInUser()
  if (id && phone && !livesInPageOnly) remember(keyOf(phone), id)
}

/**
 * The ledger that lies here of whoever signs in by this number, open or not: their own books, as far as they were ever in step
 * with the server.
 */
export function readHeldLedger(phone: string): HeldLedger | undefined {
  const user = readSignedInUser()
  const user_id = user.phone === phone ? user.id : recall(keyOf(phone))
  const books = (readCopiedList<Book>(`cq_cached_books:u:${user_id}`) ?? [])
    .filter(({ id, role }) => role === 'owner' && localStorage.getItem(`cq_last_synced_at_${user_id}:${id}`))
    .slice(0, MOST_BOOKS)
    .map(({ id, name, currency, proof }) => ({ id, name, currency, proof }))
  return user_id && books.length ? { user_id, books } : undefined
}
