/*
 * Works out which packaged changes can still be sent to the server and which are held up. The
 * events are sorted and grouped by what they concern, and each group goes to the replay for
 * records, the one for transfers, or a plain check that nothing is missing. A Failure from there
 * becomes the obstacle of that group's verdict, so one group can't stop the judging of the others.
 * A second pass links verdicts to those that create the categories and accounts they name. Callers
 * take either the separate verdicts or one merged map that exists only without obstacles.
 */
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionPayload } from '@/ledger/types'
import {
  compareOutboxEvents,
  eventEntityIds,
  isFinancialEvent,
  namedEntries,
  type NamedEntry,
  type RecordEvent,
} from '../../changes/outbox-order'
import type { OfflineRecoveryEvidence } from '../evidence'
import { findRepeats, splitHistory } from './event-history'
import { resumeRecord } from './record-chain'
import type { ChainVerdict, ResumeChain } from './resume-chain'
import { replayTransferChain } from './transfer-chain'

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
  // Merging can't overwrite a chain, because judgeChains refuses ids that more than one group
  // names.
  return new Map(verdicts.flatMap(({ chains }) => [...chains]))
}

/** The same, told for each record, transfer, category and account by itself. */
export function judgeChains(
  events: OutboxEvent[],
  evidence: OfflineRecoveryEvidence,
  bookId: string,
  currency: string,
): ChainVerdict[] {
  const groups = groupEvents(events)
  // Searched across the whole package, since two groups may share a request id or a place in the
  // order.
  const repeats = findRepeats(events)
  // Ids are made unique within each group first, so only repeats across groups count: groups
  // naming [r1, r1] and [r1] give [r1, r1], and r1 is named twice. Both groups are then refused.
  const named = groups.flatMap((group) => [...new Set(group.flatMap(recordIds))])
  const namedTwice = named.filter((id, index) => named.indexOf(id) !== index)

  const verdicts = groups.map((group): ChainVerdict => {
    try {
      return { events: group, chains: resume(group), after: [] }
    } catch (obstacle) {
      // Anything but a Failure is an error in the program and must not pass for an obstacle.
      if (!(obstacle instanceof Failure)) throw obstacle
      return { events: group, chains: new Map(), obstacle, after: [] }
    }
  })
  // Needs the finished list, because `after` holds the verdict objects themselves, including those
  // with an obstacle.
  for (const verdict of verdicts) verdict.after = makersOf(newEntries(verdict.events, evidence), verdicts)
  return verdicts

  function resume(group: OutboxEvent[]): Map<string, ResumeChain> {
    if (group.some((event) => repeats.includes(event))) throw new Failure('原操作顺序或请求编号重复')
    if (group.flatMap(recordIds).some((id) => namedTwice.includes(id))) {
      throw new Failure('同一流水被多个恢复操作组引用')
    }
    // The entity type is part of the group's key, so a group holds either record events alone or
    // none.
    if (!group.every(isRecordEvent)) return resumeOther(group, evidence)
    const resumeRecords = group[0]!.payload.type === 'TRANSFER' ? replayTransferChain : resumeRecord
    return resumeRecords(group, evidence, bookId, currency)
  }
}

/** Together what one record, transfer, category or account went through, in the order of the events. */
export function groupEvents(events: OutboxEvent[]): OutboxEvent[][] {
  const groups = new Map<string, OutboxEvent[]>()
  for (const event of [...events].sort(compareOutboxEvents)) {
    const { type, batch_id, id, account_id }: Partial<TransactionPayload> = event.payload
    // Legs t1 and t2 of a transfer with batch b share the key `transaction:b`, while an expense e1
    // in the same batch keeps `transaction:e1`. Payloads without an id fall back to their account.
    const key = `${event.entity_type}:${(type === 'TRANSFER' && batch_id) || id || account_id}`
    groups.set(key, [...(groups.get(key) ?? []), event])
  }
  return [...groups.values()]
}

/** Categories, accounts and counted balances never go on: what they were based on may have changed. */
function resumeOther(events: OutboxEvent[], { results }: OfflineRecoveryEvidence): Map<string, ResumeChain> {
  const refusal = '仅接续有明确顺序的普通收支，其他操作保留核对'
  if (splitHistory(events, results, refusal).missing.length) throw new Failure(refusal)
  return new Map()
}

/** The categories and accounts that the events name and the server lacks. */
function newEntries(events: OutboxEvent[], { snapshot }: OfflineRecoveryEvidence): NamedEntry[] {
  const known = { category: snapshot.categories, account: snapshot.accounts }
  // A category or account that the server has marked as deleted counts as lacking, too.
  return events
    .filter(isFinancialEvent)
    .flatMap(namedEntries)
    .filter(({ kind, id }) => !known[kind].some((row) => row.id === id && !isDeletedRow(row)))
}

const makersOf = (entries: NamedEntry[], verdicts: ChainVerdict[]) =>
  verdicts.filter(({ events }) =>
    events.some(
      ({ action, entity_type, payload }) =>
        action === 'CREATE' &&
        entries.some(({ kind, id }) => kind === entity_type && 'id' in payload && payload.id === id),
    ),
  )

const isRecordEvent = (event: OutboxEvent): event is RecordEvent => event.entity_type === 'transaction'

const recordIds = (event: OutboxEvent) => (isRecordEvent(event) ? eventEntityIds(event) : [])
