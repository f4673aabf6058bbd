import type { FinancialCheckpoint, FinancialFact, ProjectionIntent } from '@/ledger/checkpoint'
import { Failure } from '@/ledger/failure'
import type { OutboxEvent } from '@/ledger/types'
import { checkCheckpointPage, type CheckpointPage } from './checkpoint-page'
import { compareOutboxEvents } from '../changes/outbox-order'
import { intentIds, intentKey, writeProjectionIntents } from '../changes/projection-intents'
import { removeStagedRows, snapshotRange } from './staged-rows'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'

/** A checkpoint without its rows, which have a store of their own. */
export interface StoredCheckpoint extends Omit<FinancialCheckpoint, 'rows'> {
  count: number
  last_id: string
  next_cursor?: string | null
  ready: boolean
  checkpoint_validator?: string | null
}

/** A checkpoint on its way here. It takes the place of the active one when it is complete. */
type StagedCheckpoint = Omit<StoredCheckpoint, 'saved_at'> & {
  /** The booked changes that stood here when the download began, which it therefore holds: `sync_id` by intent key. */
  settled: Record<string, string>
}

export const checkpointKey = (bookId: string) => `projection:${bookId}`
export const requiredSeqKey = (bookId: string) => `projection-required:${bookId}`
const stageKey = (bookId: string) => `projection-stage:${bookId}`

/** The active checkpoint with all its rows, or nothing when some are missing. */
export function readFinancialCheckpoint(
  store: LocalStore,
  bookId: string,
): Promise<(StoredCheckpoint & FinancialCheckpoint) | null> {
  return store.trackedTransaction(['meta', 'projection_rows'], 'readonly', async (transaction) => {
    const checkpoint = await transaction.meta.value<StoredCheckpoint>(checkpointKey(bookId))
    if (!checkpoint) return null
    const rows = await readCheckpointRows(transaction, checkpoint)
    return rows.length === checkpoint.total ? { ...checkpoint, rows } : null
  })
}

export async function readCheckpointRows(
  transaction: StoreTransaction,
  { book_id, snapshot_id }: StoredCheckpoint,
): Promise<FinancialFact[]> {
  const rows: FinancialFact[] = []
  for await (const page of transaction.pages('projection_rows', snapshotRange(book_id, snapshot_id))) {
    for (const record of page) rows.push(record.row)
  }
  return rows
}

/** From now on a checkpoint must have reached this sequence to be used. */
export async function requireFinancialSeq(store: LocalStore, bookId: string, seq: number, guard: () => void) {
  if (!Number.isSafeInteger(seq) || seq < 0) throw new Failure('预算变更序号无效')
  await store.trackedTransaction(['meta'], 'readwrite', async ({ meta }) => {
    const required = (await meta.value<number>(requiredSeqKey(bookId))) ?? 0
    guard()
    if (seq > required) meta.set(requiredSeqKey(bookId), seq)
  })
}

/** Puts one page beside the active checkpoint. `cursor` is the one with which the page was asked for. */
export async function stageFinancialCheckpoint(
  store: LocalStore,
  page: CheckpointPage,
  cursor: string | null,
  settled: Record<string, string>,
  guard: () => void,
) {
  checkCheckpointPage(page, !cursor)
  const { book_id, snapshot_id, rows } = page
  await store.trackedTransaction(['meta', 'projection_rows'], 'readwrite', async (transaction) => {
    const [stage, active] = await Promise.all([
      transaction.meta.value<StagedCheckpoint>(stageKey(book_id)),
      transaction.meta.value<StoredCheckpoint>(checkpointKey(book_id)),
    ])
    guard()
    if (cursor && !(stage && continues(stage, page, cursor))) {
      throw new Failure('财务分页已变化，请重新下载')
    }
    const next = nextStage(page, cursor ? stage : undefined, settled)
    // What an earlier download left, of this snapshot too, makes room for the new one.
    if (!cursor) await removeStagedRows(transaction, 'projection_rows', book_id, active?.snapshot_id)
    for (const row of rows) transaction.add('projection_rows', { book_id, snapshot_id, id: row.id, row })
    transaction.meta.set(stageKey(book_id), next)
  })
}

/** Puts a complete checkpoint in the place of the active one. */
export async function activateFinancialCheckpoint(
  store: LocalStore,
  bookId: string,
  snapshotId: string,
  guard: () => void,
) {
  await store.trackedTransaction(['meta', 'outbox', 'transactions'], 'readwrite', async (transaction) => {
    const stage = await transaction.meta.value<StagedCheckpoint>(stageKey(bookId))
    guard()
    if (!stage?.ready || stage.snapshot_id !== snapshotId || stage.count !== stage.total) {
      throw new Failure('财务基线尚未完整')
    }
    const { settled, ...checkpoint } = stage
    const active: StoredCheckpoint = { ...checkpoint, saved_at: Date.now() }
    transaction.meta.set(checkpointKey(bookId), active)
    await dropSettledIntents(transaction, settled)
    await addMissingIntents(transaction, bookId)
  })
}

const SAME_ON_ALL_PAGES = [
  'snapshot_id',
  'seq',
  'currency',
  'total',
  'budget_schema',
  'checkpoint_validator',
] as const

const continues = (stage: StagedCheckpoint, page: CheckpointPage, cursor: string) =>
  stage.next_cursor === cursor && SAME_ON_ALL_PAGES.every((field) => stage[field] === page[field])

function nextStage(
  page: CheckpointPage,
  former: StagedCheckpoint | undefined,
  settled: Record<string, string>,
): StagedCheckpoint {
  const { rows, has_more, total, accounts = [], budget_config, ...described } = page
  let last_id = former?.last_id ?? ''
  for (const { id } of rows) {
    if (id <= last_id) throw new Failure('财务分页重复或乱序')
    last_id = id
  }
  const count = (former?.count ?? 0) + rows.length
  if (count > total || (!has_more && count !== total)) throw new Failure('财务基线笔数不一致')
  return {
    ...described,
    accounts: former?.accounts ?? accounts,
    budget_config: former ? former.budget_config : budget_config,
    settled: former?.settled ?? settled,
    total,
    count,
    last_id,
    ready: !has_more,
  }
}

/** A change that was made anew since the download began is not in it, and keeps its intent. */
async function dropSettledIntents(transaction: StoreTransaction, settled: Record<string, string>) {
  await Promise.all(
    Object.entries(settled).map(async ([key, syncId]) => {
      const intent = await transaction.meta.value<ProjectionIntent>(key)
      if (intent?.sync_id === syncId) transaction.meta.delete(key)
    }),
  )
}

/** Changes that an older version of the application queued have no intent yet. */
async function addMissingIntents(transaction: StoreTransaction, bookId: string) {
  const [keys, queued] = await Promise.all([
    transaction.meta.keys(intentKey(bookId)),
    transaction.allBy('outbox', 'book_id', bookId),
  ])
  const known = new Set(keys)
  const isMissing = (event: OutboxEvent) =>
    intentIds(event).some((id) => !known.has(intentKey(bookId, event.entity_type, id)))
  const waiting = queued.filter((event) => event.state !== 'REJECTED' && isMissing(event))
  for (const event of waiting.sort(compareOutboxEvents)) await writeProjectionIntents(transaction, event)
}
