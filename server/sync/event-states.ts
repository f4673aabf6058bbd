import type { SentEvent } from '@/protocol/events'
import type { MutationQuestion, MutationResult, MutationStatusReply } from '@/protocol/push'
import type { Database } from '../database/database'
import { findMutation, keepMutation } from './mutations'
import { digestOf, isAddressedEvent } from './pushed-event'
import { repeatRows } from './repeat-rows'
import { transferHistory } from './transfer-history'

/** What became of events whose sender never learned it. */
export function readStates(
  database: Database,
  userId: string,
  bookId: string,
  { events, include_transfer_history }: MutationQuestion,
): MutationStatusReply {
  return { book_id: bookId, results: aboutBook(events, bookId).map(readState) }

  function readState(event: SentEvent): MutationResult {
    const known = findMutation(database, userId, event.sync_id)
    const request_hash = digestOf(event)
    const matched_request = !known || known.request_hash === request_hash
    const state = matched_request ? (known?.state ?? 'NOT_RECEIVED') : 'KEY_MISMATCH'
    const history =
      include_transfer_history && state === 'COMPLETED' ? transferHistory(database, event) : undefined
    return {
      sync_id: event.sync_id,
      state,
      matched_request,
      request_hash: known?.request_hash ?? request_hash,
      ...(history && { transfer_history: history }),
    }
  }
}

/** Sees to it that events which never arrived never will. What was booked stays. */
export function cancelEvents(
  database: Database,
  userId: string,
  bookId: string,
  question: MutationQuestion,
): MutationStatusReply {
  database.transaction(() => {
    const refusal = { code: 'MUTATION_CANCELLED', message: '操作已取消，不再入账' }
    const lost: SentEvent[] = []
    for (const event of aboutBook(question.events, bookId)) {
      if (findMutation(database, userId, event.sync_id)) continue
      keepMutation(database, userId, event, { state: 'CANCELLED', ...refusal })
      lost.push(event)
    }
    repeatRows(database, userId, lost)
  })
  return readStates(database, userId, bookId, question)
}

/** Whoever asks has been let into this book only, whatever others their events may name. */
const aboutBook = (events: SentEvent[], bookId: string) =>
  events.filter((event) => !isAddressedEvent(event) || event.payload.book_id === bookId)
