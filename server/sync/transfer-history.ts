/*
 * Finds in the journal what a transfer looked like on both sides of one booked change. The rows
 * that the event itself wrote come first, and from their sequence numbers it goes back to the rows
 * they replaced. Later changes of the same transfer do not alter the answer.
 */
import type { SentEvent } from '@/protocol/events'
import type { TransferHistory, TransferLeg } from '@/protocol/push'
import type { Database } from '../database/database'
import { isAddressedEvent, touchedIds } from './pushed-event'

/** Both legs of a transfer before and after a change that was booked; nothing for any other event. */
export function transferHistory(database: Database, event: SentEvent): TransferHistory | undefined {
  if (!isAddressedEvent(event) || event.action !== 'UPDATE' || event.payload.type !== 'TRANSFER') {
    return undefined
  }
  const { sync_id, payload } = event
  // An event that was never booked wrote no rows, so both lists stay empty.
  const after = touchedIds(event).flatMap((id) => readLegs(id, 'client_mutation_id = ?', sync_id))
  // A change notes in `replaced_by` the sequence that took its place: if the event wrote row 12,
  // the state before is the one replaced by 12.
  const before = after.flatMap(({ seq, row }) => readLegs(row.id, 'replaced_by = ?', seq))
  return { schema: 1, before, after }

  function readLegs(id: string, condition: string, value: string | number): TransferLeg[] {
    return database
      .all<{ seq: number; payload: string }>(
        `SELECT seq, payload FROM changes
         WHERE book_id = ? AND entity_type = 'transaction' AND entity_id = ? AND ${condition}`,
        payload.book_id,
        id,
        value,
      )
      .map((change) => ({ seq: change.seq, row: JSON.parse(change.payload) }))
  }
}
