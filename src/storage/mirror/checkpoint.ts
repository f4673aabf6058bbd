import type { FinancialCheckpoint, FinancialFact } from '@/ledger/checkpoint'
import { Failure } from '@/base/failure'
import type { FinancialCheckpointPage } from '@/protocol/downloads'
import { chunksOf } from '../store/chunks'
import { checkpointKey, requiredSeqKey, stagedCheckpointKey } from '../store/meta-keys'
import type { StagedCheckpoint, StoredCheckpoint } from '../store/meta-values'
import { joined } from '../store/pages'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { checkCheckpointPage } from './checkpoint-page'
import { removeStagedRows, snapshotRange } from './staged-rows'

/** The active checkpoint with all its rows, or nothing when some are missing. */
export function readFinancialCheckpoint(
  store: LocalStore,
  bookId: string,
): Promise<(StoredCheckpoint & FinancialCheckpoint) | null> {
  return store.trackedTransaction(['meta', 'projection_rows'], 'readonly', async (transaction) => {
    const checkpoint = await transaction.meta.value(checkpointKey(bookId))
    if (!checkpoint) return null
    const rows = await readCheckpointRows(transaction, checkpoint)
    return rows.length === checkpoint.total ? { ...checkpoint, rows } : null
  })
}

export async function readCheckpointRows(
  transaction: StoreTransaction,
  { book_id, snapshot_id }: StoredCheckpoint,
): Promise<FinancialFact[]> {
  const range = snapshotRange(book_id, snapshot_id)
  return (await joined(transaction.pages('projection_rows', range))).map(({ row }) => row)
}

/** From now on a checkpoint must have reached this sequence to be used. */
export async function requireFinancialSeq(store: LocalStore, bookId: string, seq: number, guard: () => void) {
  if (!Number.isSafeInteger(seq) || seq < 0) throw new Failure('预算变更序号无效')
  await store.trackedTransaction(['meta'], 'readwrite', async ({ meta }) => {
    const required = (await meta.value(requiredSeqKey(bookId))) ?? 0
    guard()
    if (seq > required) meta.set(requiredSeqKey(bookId), seq)
  })
}

/** Puts one page beside the active checkpoint. `cursor` is the one with which the page was asked for. */
export async function stageFinancialCheckpoint(
  store: LocalStore,
  page: FinancialCheckpointPage,
  cursor: string | null,
  settled: Record<string, string>,
  guard: () => void,
) {
  checkCheckpointPage(page, !cursor)
  const { book_id, snapshot_id, rows } = page
  await store.trackedTransaction(['meta', 'projection_rows'], 'readwrite', async (transaction) => {
    const [stage, active] = await Promise.all([
      transaction.meta.value(stagedCheckpointKey(book_id)),
      transaction.meta.value(checkpointKey(book_id)),
    ])
    guard()
    // What the active checkpoint holds is no longer kept beside it: an older one would lack it.
    const fits = cursor ? stage && continues(stage, page, cursor) : page.seq >= (active?.seq ?? 0)
    if (!fits) throw new Failure('财务分页已变化，请重新下载')
    const next = nextStage(page, cursor ? stage : undefined, settled)
    // What an earlier download left, of this snapshot too, makes room for the new one.
    if (!cursor) await removeStagedRows(transaction, 'projection_rows', book_id, active?.snapshot_id)
    for (const some of chunksOf(rows)) {
      for (const row of some) transaction.add('projection_rows', { book_id, snapshot_id, id: row.id, row })
      await transaction.pause()
    }
    transaction.meta.set(stagedCheckpointKey(book_id), next)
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

const continues = (stage: StagedCheckpoint, page: FinancialCheckpointPage, cursor: string) =>
  stage.next_cursor === cursor && SAME_ON_ALL_PAGES.every((field) => stage[field] === page[field])

function nextStage(
  page: FinancialCheckpointPage,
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
