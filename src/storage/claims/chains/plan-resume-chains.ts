import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { OfflineRecoveryEvidence } from '../evidence'
import type { ChainVerdict, ResumeChain } from './resume-chain'

/** All chains of a package by the ids of their records. The first obstacle refuses them all. */
export function planResumeChains(
  events: OutboxEvent[],
  evidence: OfflineRecoveryEvidence,
  bookId: string,
  currency: string,
): Map<string, ResumeChain> {
  const verdicts = judgeChains(events, evidence, bookId, currency)
  const obstacle = verdicts.find((verdict) => verdict.obstacle)?.obstacle
  if (obstacle) throw obstacle
  return new Map(verdicts.flatMap(({ chains }) => [...chains]))
}

/** The same, told for each record, transfer, category and account by itself. */
export function judgeChains(
  _events: OutboxEvent[],
  _evidence: OfflineRecoveryEvidence,
  _bookId: string,
  _currency: string,
): ChainVerdict[] {
  throw new Failure('接续规则尚未写好')
}
