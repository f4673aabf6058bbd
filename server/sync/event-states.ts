import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { findMutation, keepMutation } from './mutations'
import { digestOf, isSentEvent, type SentEvent } from './pushed-event'
import { repeatRows } from './repeat-rows'
import { transferHistory } from './transfer-history'

const MOST_EVENTS = 500

/** What became of events whose sender never learned it. */
export function readStates(database: Database, userId: string, events: unknown, withTransferHistory = false) {
  return checkEvents(events).map((event) => {
    const known = findMutation(database, userId, event.sync_id)
    const request_hash = digestOf(event)
    const matched_request = !known || known.request_hash === request_hash
    const state = matched_request ? (known?.state ?? 'NOT_RECEIVED') : 'KEY_MISMATCH'
    const result = {
      sync_id: event.sync_id,
      state,
      matched_request,
      request_hash: known?.request_hash ?? request_hash,
    }
    const history = withTransferHistory && state === 'COMPLETED' && transferHistory(database, event)
    return history ? { ...result, transfer_history: history } : result
  })
}

/** Sees to it that events which never arrived never will. What was booked stays. */
export function cancelEvents(database: Database, userId: string, events: unknown) {
  const sent = checkEvents(events)
  database.transaction(() => {
    for (const event of sent) {
      if (findMutation(database, userId, event.sync_id)) continue
      const refusal = { code: 'MUTATION_CANCELLED', message: '操作已取消，不再入账' }
      keepMutation(database, userId, event, { state: 'CANCELLED', ...refusal })
      repeatRows(database, userId, event)
    }
  })
  return readStates(database, userId, sent)
}

function checkEvents(events: unknown): SentEvent[] {
  const isFit = Array.isArray(events) && events.length <= MOST_EVENTS && events.every(isSentEvent)
  if (!isFit) throw new Refusal(422, '查询的操作无效')
  return events
}
