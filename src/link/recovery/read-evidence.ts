/*
 * Gathers the server's account of packaged changes and of the records they touch, as evidence for
 * a claim. The account is verified first, then the states of the changes are read in groups, then
 * the snapshot in pages; each answer is checked for the same user and book before it is used.
 * Pages are joined only if their common parts agree, and lists are sorted so that two readings can
 * be compared as text. confirmEvidence relies on that order when it reads everything again.
 */
import { canonicalJson } from '@/base/canonical-json'
import { compareTexts } from '@/base/compare-texts'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload } from '@/ledger/types'
import type { MutationResult } from '@/protocol/push'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { eventEntityIds } from '@/storage/changes/outbox-order'
import type { OfflineRecoveryEvidence } from '@/storage/claims/evidence'
import type { SessionIdentity } from '@/storage/identity'
import { toPushedEvent } from '@/storage/push-batch'
import { assertSameBook } from '../books/same-book'
import { fetchRecoverySnapshot, verifyCloudAccount } from '../sync/recovery-requests'
import { fetchMutationStatus } from '../sync/sync-requests'

const STATUS_GROUP = 100
const SNAPSHOT_PAGE = 200
/**
 * Counts distinct records over all pages, not per page.
 */
const MOST_RECORDS = 1000

/**
 * Typed as unknown so that `includes` takes whatever the server sent; a state outside this list
 * makes the whole answer invalid.
 */
const STATES: unknown[] = ['NOT_RECEIVED', 'COMPLETED', 'CANCELLED', 'FAILED', 'PROCESSING', 'KEY_MISMATCH']

/**
 * Asks the server what became of packaged changes, and how it holds their records and those of `furtherIds`. It answers
 * for one moment, or not at all.
 */
export async function readOfflineRecoveryEvidence(
  bookId: string,
  events: OutboxEvent[],
  identity: SessionIdentity,
  furtherIds: string[] = [],
): Promise<OfflineRecoveryEvidence> {
  // Every wait below goes through this guard. A bare await would let an answer for the former user
  // or book slip into the evidence.
  const current = currentFor(identity)
  const user_id = await current(verifyCloudAccount())
  const results = await current(readStates(bookId, events, identity))

  const ids = recordIds(events, furtherIds)
  const batchIds = transferBatches(events)
  const pages: RecoverySnapshot[] = []
  // Records and batches share one offset. With 250 records and one batch, the first page asks for
  // 200 records and the batch, the second for 50 records and no batch. The minimum of 1 gives a
  // page even when nothing is asked about, since joinSnapshots needs a first page.
  for (let from = 0; from < Math.max(1, ids.length, batchIds.length); from += SNAPSHOT_PAGE) {
    const asked = ids.slice(from, from + SNAPSHOT_PAGE)
    const batches = batchIds.slice(from, from + SNAPSHOT_PAGE)
    const page = await current(fetchRecoverySnapshot(bookId, asked, batches))
    // Checked page by page, against exactly what that page asked for, before the lists are merged.
    assertPage(page, asked, batches)
    pages.push(page)
  }
  return {
    user_id,
    results: results.sort((a, b) => compareTexts(a.sync_id, b.sync_id)),
    snapshot: joinSnapshots(pages, '云端在分页核验期间发生变化，请重新核验'),
  }
}

/** Asks only what became of packaged changes. */
export async function readStates(
  bookId: string,
  events: OutboxEvent[],
  identity: SessionIdentity,
): Promise<MutationResult[]> {
  // Has its own guard because it is exported and waits once per group; a switch between two groups
  // stops the rest.
  const current = currentFor(identity)
  const results: MutationResult[] = []
  for (const { group, withHistory } of statusQuestions(events)) {
    const reply = await current(fetchMutationStatus(bookId, group.map(toPushedEvent), withHistory))
    assertResults(group, reply.results)
    results.push(...reply.results)
  }
  return results
}

/**
 * Binds the check to one identity. The request is already under way when its promise is passed in,
 * so the guard withholds the answer, not the question.
 */
const currentFor =
  (identity: SessionIdentity) =>
  async <T>(question: Promise<T>): Promise<T> => {
    const answer = await question
    assertSameBook(identity, '账号或账本已切换，请重新核验')
    return answer
  }

/** How a transfer stood before and after a change is worth knowing only where the package does not say how it began. */
function statusQuestions(events: OutboxEvent[]) {
  // Looks at all events, not just one group, so a CREATE in the first hundred also covers an
  // UPDATE in the second.
  const begun = new Set(transferBatches(events.filter(({ action }) => action === 'CREATE')))
  // 103 events give two groups, of 100 and 3; no events give no question at all.
  return Array.from({ length: Math.ceil(events.length / STATUS_GROUP) }, (_, index) => {
    const group = events.slice(index * STATUS_GROUP, (index + 1) * STATUS_GROUP)
    const updates = transferBatches(group.filter(({ action }) => action === 'UPDATE'))
    // Decided for each group: one update of a batch without its CREATE in the package asks for the
    // history of the whole group.
    return { group, withHistory: updates.some((batch) => !begun.has(batch)) }
  })
}

/**
 * The array test comes first because the reply is only typed, not proven, to hold a list.
 */
function assertResults(group: OutboxEvent[], results: MutationResult[]) {
  if (!Array.isArray(results) || results.length !== group.length) {
    throw new Failure('云端原请求状态不完整，不能认领')
  }
  const isWhole = isSameSet(
    group.map(({ sync_id }) => sync_id),
    results.map((result) => result?.sync_id),
  )
  // The order matters: with distinct sync ids in the group, a null entry yields an undefined id
  // and fails the set test, so isResult does not try to take fields from null.
  if (!isWhole || !results.every(isResult)) throw new Failure('云端原请求状态无效，不能认领')
}

/**
 * The hash must be 64 lowercase hex digits; `A` or capitals fail.
 */
const isResult = ({ state, matched_request, request_hash }: MutationResult) =>
  STATES.includes(state) && typeof matched_request === 'boolean' && /^[0-9a-f]{64}$/.test(request_hash)

function recordIds(events: OutboxEvent[], furtherIds: string[]): string[] {
  const records = events.filter(({ entity_type }) => entity_type === 'transaction')
  // Events of other entity types add no ids. A record that is both in `furtherIds` and in an event
  // is asked about once.
  const ids = [...new Set([...furtherIds, ...records.flatMap(eventEntityIds)])]
  // Refuses the whole reading instead of cutting the list, as evidence about some of the records
  // would look complete. 1000 records and ids of 255 characters still pass.
  if (ids.length > MOST_RECORDS || ids.some((id) => id.length > 255)) {
    throw new Failure('关联流水过多或标识无效，请保留恢复材料')
  }
  return ids
}

function transferBatches(events: OutboxEvent[]): string[] {
  const batches = events.flatMap(({ payload }) => {
    // The cast holds only for transactions, which is why type and batch_id are tested before use.
    const { type, batch_id } = payload as TransactionPayload
    return type === 'TRANSFER' && typeof batch_id === 'string' ? batch_id : []
  })
  // Empty ids and ids over 36 characters are left out silently, unlike record ids, which lead to a
  // refusal.
  return [...new Set(batches)].filter((id) => id && id.length <= 36)
}

/** Every record and every batch that was asked about is answered, and nothing else. */
function assertPage(page: RecoverySnapshot, ids: string[], batches: string[]) {
  // A record counts as answered whether it exists or is reported missing: for r000 and r001, one
  // found and one missing is complete.
  const answered = [...page.transactions.map(({ id }) => id), ...page.missing_ids]
  if (!isSameSet(ids, answered)) throw new Failure('云端流水存在性证明不完整')
  // Checks are looked at only if batches were asked about. A reply without them then counts as
  // empty and is refused.
  const checks = batches.length ? (page.batch_checks ?? []) : []
  // `available: false` is an answer too; only an entry without a boolean is dropped.
  const checked = checks.flatMap(({ id, available }) => (typeof available === 'boolean' ? id : []))
  if (!isSameSet(batches, checked)) {
    throw new Failure('服务端未提供完整转账批次核验，请更新服务端后重试；材料仍保留')
  }
}

/** One answer out of several, when the book stood still meanwhile. */
export function joinSnapshots(pages: RecoverySnapshot[], changed: string): RecoverySnapshot {
  const transactions = pages.flatMap((page) => page.transactions).sort((a, b) => compareTexts(a.id, b.id))
  const missing_ids = pages.flatMap((page) => page.missing_ids).sort()
  const checks = pages.flatMap((page) => page.batch_checks ?? []).sort((a, b) => compareTexts(a.id, b.id))
  const batch_checks = checks.length ? checks : undefined
  // Each page gets the same merged lists, so the comparison below turns on what remains, such as
  // the book, its capabilities or latest_seq. A sequence of 5 on one page and 6 on the next is a
  // change.
  const [joined, ...others] = pages.map((page) => ({ ...page, transactions, missing_ids, batch_checks }))
  if (others.some((other) => canonicalJson(other) !== canonicalJson(joined))) {
    throw new Failure(changed)
  }
  // Needs at least one page; with an empty list there would be nothing to return.
  return joined!
}

const isSameSet = (asked: string[], answered: string[]) =>
  asked.length === answered.length && new Set([...asked, ...answered]).size === asked.length

/** Asks the same once more, before anything is written on the strength of it. */
export async function confirmEvidence(
  events: OutboxEvent[],
  evidence: OfflineRecoveryEvidence,
  identity: SessionIdentity,
  changed: string,
) {
  const { book, transactions, missing_ids } = evidence.snapshot
  // Found and missing records are both handed back as further ids, since some may have come from
  // no event and would otherwise drop out of the second reading.
  const ids = [...transactions.map((row) => row.id), ...missing_ids]
  const present = await readOfflineRecoveryEvidence(book.id, events, identity, ids)
  // Compares user, results and snapshot alike. A refusal during the second reading keeps its own
  // sentence; `changed` is for two whole readings that differ.
  if (canonicalJson(present) !== canonicalJson(evidence)) throw new Failure(changed)
}
