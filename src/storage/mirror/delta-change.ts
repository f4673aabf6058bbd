import { Failure } from '@/base/failure'
import type { DeltaChange } from '@/protocol/feed'

const ACTIONS = ['CREATE', 'UPDATE', 'UPSERT', 'DELETE']

export const isDeletion = ({ action }: DeltaChange) => action.toUpperCase() === 'DELETE'

export function isValidChange(change: DeltaChange, bookId: string, latestSeq: number): boolean {
  const { seq, entity_type, entity_id, action, payload } = change ?? {}
  return Boolean(
    Number.isSafeInteger(seq) &&
    seq >= 1 &&
    seq <= latestSeq &&
    entity_type &&
    entity_id &&
    typeof action === 'string' &&
    ACTIONS.includes(action.toUpperCase()) &&
    (payload?.book_id ?? bookId) === bookId,
  )
}

/** What the change left of a record, category or account, which must be whole. */
export function changedState({ payload }: DeltaChange): any {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) {
    throw new Failure('本地保存未完成，请重试')
  }
  return payload
}
