import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { LocalBookState } from '../../conflicts/book-state'
import type { ResumeChain } from './resume-chain'

/** Refuses chains that would meet other changes on this device. `events` are those that are to be resumed. */
export function assertResumeState(
  state: LocalBookState,
  chains: Map<string, ResumeChain>,
  events: OutboxEvent[],
  snapshot: RecoverySnapshot,
) {
  assertQuietBook(state, chains, snapshot)
  for (const [id, chain] of chains) assertUntouched(state, id, chain, events, snapshot)
}

/** What concerns the whole book: it has to be settled before anything can go on. */
export function assertQuietBook(
  _state: LocalBookState,
  _chains: Map<string, ResumeChain>,
  _snapshot: RecoverySnapshot,
) {
  throw new Failure('接续规则尚未写好')
}

/** What concerns one record only. */
export function assertUntouched(
  _state: LocalBookState,
  _id: string,
  _chain: ResumeChain,
  _events: OutboxEvent[],
  _snapshot: RecoverySnapshot,
) {
  throw new Failure('接续规则尚未写好')
}
