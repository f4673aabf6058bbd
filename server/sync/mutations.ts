import type { SentEvent } from '@/protocol/events'
import type { Membership } from '../requests/membership'
import type { Database } from '../database/database'
import { digestOf } from './pushed-event'

/** What a request led to; a refusal says why. Kept for good, so that a repeat gets the same answer and changes nothing. */
export interface Outcome {
  state: 'COMPLETED' | 'FAILED' | 'CANCELLED'
  code?: string | null
  message?: string | null
}

export interface Mutation extends Outcome {
  request_hash: string
}

export function findMutation(database: Database, userId: string, syncId: string): Mutation | undefined {
  return database.get(
    'SELECT request_hash, state, code, message FROM mutations WHERE user_id = ? AND sync_id = ?',
    userId,
    syncId,
  )
}

/** Whether an id came from someone else who is or was in the book. */
export function isOthersMutation(database: Database, { id, user_id }: Membership, syncId: string): boolean {
  const query = `SELECT 1 FROM members JOIN mutations USING (user_id)
    WHERE book_id = ? AND user_id <> ? AND sync_id = ?`
  return Boolean(database.get(query, id, user_id, syncId))
}

export function keepMutation(database: Database, userId: string, event: SentEvent, outcome: Outcome) {
  const { state, code = null, message = null } = outcome
  database.run(
    'INSERT INTO mutations (user_id, sync_id, request_hash, state, code, message) VALUES (?, ?, ?, ?, ?, ?)',
    userId,
    event.sync_id,
    digestOf(event),
    state,
    code,
    message,
  )
}
