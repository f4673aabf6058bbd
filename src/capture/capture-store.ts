import { formatLocalDate } from '@/ledger/calendar'
import { DECISION_VERSION } from '@/ledger/capture/decision'
import { Failure } from '@/ledger/failure'
import { announce } from '@/platform/events'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import {
  captureCandidateKeyPrefix,
  captureKey,
  keyWithin,
  listedCaptureKey,
  type CaptureIndexEntry,
  type MetaKey,
} from '@/storage/store/meta-keys'
import type { MetaTable } from '@/storage/store/meta-table'
import { LocalStore } from '@/storage/store/store'
import type { AutomationCapture } from './types'

/** Whose captures are worked on; they belong to one user and book. */
export function captureOwner(capture?: AutomationCapture): SessionIdentity {
  const identity = captureIdentity()
  const { userId, bookId } = identity
  if (userId === 'guest' || !bookId) throw new Failure('请先打开本机账本')
  if (capture && !isOwnedBy(capture, identity)) throw new Failure('账号或账本已切换')
  return identity
}

export const isOwnedBy = ({ user_id, book_id }: AutomationCapture, { userId, bookId }: SessionIdentity) =>
  user_id === userId && book_id === bookId

/** Works on captures in one transaction, beside the session: a payment is kept at once, whatever the session does. */
export async function withCaptures<T>(
  { userId }: SessionIdentity,
  mode: 'readonly' | 'readwrite',
  work: (meta: MetaTable) => Promise<T>,
): Promise<T> {
  const store = new LocalStore(userId)
  try {
    return await store.trackedTransaction(['meta'], mode, ({ meta }) => work(meta))
  } finally {
    await store.close()
  }
}

export const announceInboxChange = () => announce('automation:inbox-changed')

export const keyOf = ({ book_id, source }: AutomationCapture) => captureKey(book_id, source.ref)
export const listedKeyOf = ({ book_id, source }: AutomationCapture) => listedCaptureKey(book_id, source.ref)

/** The captures that an index names, each once. */
export async function capturesIn(
  meta: MetaTable,
  families: MetaKey<CaptureIndexEntry>[],
): Promise<AutomationCapture[]> {
  const entries = (await Promise.all(families.map((family) => meta.family(family)))).flat()
  const keys = new Set(entries.map(({ capture_key }) => capture_key))
  const captures = await Promise.all([...keys].map((key) => meta.value(key)))
  return captures.filter((capture) => capture !== undefined)
}

/** Keeps a capture and lists it in the inbox. */
export function putListed(meta: MetaTable, capture: AutomationCapture) {
  meta.set(keyOf(capture), capture)
  meta.set(listedKeyOf(capture), capture)
}

/** Lets it be found when another notice may tell of the same payment. */
export function indexCandidate(meta: MetaTable, capture: AutomationCapture) {
  const { capture_decision_version, capture_method = '', kind, state, book_id, source } = capture
  const canBeLinked =
    capture_decision_version === DECISION_VERSION &&
    ['NOTIFICATION', 'SCREEN'].includes(capture_method) &&
    kind === 'EXPENSE' &&
    ['PENDING', 'LINKED'].includes(state)
  if (!canBeLinked) return
  const family = captureCandidateKeyPrefix(book_id, dayOf(capture))
  meta.set(keyWithin(family, source.ref), { capture_key: keyOf(capture) })
}

export const dayOf = ({ occurred_at_epoch_ms }: AutomationCapture) => formatLocalDate(occurred_at_epoch_ms)
