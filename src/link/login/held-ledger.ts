import { storedUserId } from '@/platform/app-storage'
import type { HeldLedger } from '@/protocol/people'
import { rememberedPast } from '@/storage/past'
import { ensureRepositoryReady } from '@/storage/session'
import { getCachedBooks } from '../books/books'
import { readSignedInUser } from '../people/signed-in-user'

/** Whoever is not signed in has little to say. */
const MOST_BOOKS = 20

/**
 * The ledger that is open here without a login, if it is that of whoever signs in by this number: their own books, as far as
 * they were ever in step with the server.
 */
export async function readHeldLedger(phone: string): Promise<HeldLedger | undefined> {
  const user_id = storedUserId()
  if (!user_id || readSignedInUser().phone !== phone) return undefined
  await ensureRepositoryReady()
  const own = getCachedBooks().filter(({ id, role }) => role === 'owner' && rememberedPast(id))
  const books = own
    .slice(0, MOST_BOOKS)
    .map(({ id, name, currency, proof }) => ({ id, name, currency, proof }))
  return books.length ? { user_id, books } : undefined
}
