import type { SlicedWork } from '@/base/slices'
import type { SentEvent } from '@/protocol/events'
import type { MutationQuestion, MutationResult, MutationStatusReply } from '@/protocol/push'
import type { Database } from '../database/database'
import { changeInPortions, inTurns } from '../requests/in-turns'
import { findMutation, keepMutation } from './mutations'
import { digestOf, isAddressedEvent } from './pushed-event'
import { repeatRows } from './repeat-rows'
import { transferHistory } from './transfer-history'

/** All histories of one answer together. The last one may go beyond it. */
const LONGEST_HISTORIES = 4 * 2 ** 20

/** What became of events whose sender never learned it. */
export async function readStates(
  database: Database,
  userId: string,
  bookId: string,
  { events, include_transfer_history }: MutationQuestion,
): Promise<MutationStatusReply> {
  let room = include_transfer_history ? LONGEST_HISTORIES : 0
  return { book_id: bookId, results: await inTurns(readEach()) }

  function* readEach(): SlicedWork<MutationResult[]> {
    const results: MutationResult[] = []
    for (const event of aboutBook(events, bookId)) {
      results.push(readState(event))
      yield
    }
    return results
  }

  function readState(event: SentEvent): MutationResult {
    const known = findMutation(database, userId, event.sync_id)
    const request_hash = digestOf(event)
    const matched_request = !known || known.request_hash === request_hash
    const state = matched_request ? (known?.state ?? 'NOT_RECEIVED') : 'KEY_MISMATCH'
    const history = room > 0 && state === 'COMPLETED' ? transferHistory(database, event) : undefined
    if (history) room -= JSON.stringify(history).length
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
export async function cancelEvents(
  database: Database,
  userId: string,
  bookId: string,
  question: MutationQuestion,
): Promise<MutationStatusReply> {
  const refusal = { code: 'MUTATION_CANCELLED', message: '操作已取消，不再入账' }
  await changeInPortions(database, aboutBook(question.events, bookId), (event) => {
    if (findMutation(database, userId, event.sync_id)) return
    keepMutation(database, userId, event, { state: 'CANCELLED', ...refusal })
    repeatRows(database, userId, [event])
  })
  return readStates(database, userId, bookId, question)
}

/** Whoever asks has been let into this book only, whatever others their events may name. Each id is answered once. */
const aboutBook = (events: SentEvent[], bookId: string) => {
  const own = events.filter((event) => !isAddressedEvent(event) || event.payload.book_id === bookId)
  return [...new Map(own.map((event) => [event.sync_id, event])).values()]
}
