import type { FinancialCheckpoint } from '@/ledger/checkpoint'
import { Failure } from '@/base/failure'
import type { FinancialCheckpointPage } from '@/protocol/downloads'
import { activateFinancialCheckpoint } from './changes/activate-checkpoint'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from './identity'
import { readFinancialCheckpoint, requireFinancialSeq, stageFinancialCheckpoint } from './mirror/checkpoint'
import { getProjectionInputs } from './projection-inputs'
import { ensureRepositoryReady, runInSessionQueue, withSessionStore } from './session'

/** Answers the first page when the server's sum is still the one held here. */
export const CHECKPOINT_UNCHANGED = Symbol('financial-checkpoint-unchanged')

type PageReader = (cursor: string | null) => Promise<FinancialCheckpointPage | typeof CHECKPOINT_UNCHANGED>

/** From now on only a sum that the server made at this sequence or later will do. */
export async function raiseRequiredFinancialSeq(seq: number) {
  const { identity, guard } = await beginForBook()
  await runInSessionQueue((store) => requireFinancialSeq(store, identity.bookId, seq, guard))
}

/** The server's last sum of the active book, when all of it is here. */
export async function loadFinancialCheckpoint(): Promise<FinancialCheckpoint | null> {
  const identity = captureIdentity()
  const checkpoint = await withSessionStore((store) => readFinancialCheckpoint(store, identity.bookId))
  checkBook(identity)
  return checkpoint
}

/** Fetches a new sum page by page and puts it in the place of the old one. Without a newer one nothing is given. */
export async function downloadFinancialCheckpoint(readPage: PageReader): Promise<FinancialCheckpoint | null> {
  const { identity, guard } = await beginForBook()
  const { bookId } = identity
  const { settled = {} } = getProjectionInputs(bookId)

  let cursor: string | null = null
  let snapshotId: string
  do {
    const page = await readPage(cursor)
    guard()
    if (page === CHECKPOINT_UNCHANGED) {
      if (cursor === null) return null
      throw new Failure('财务基线续页不能省略')
    }
    if (page.book_id !== bookId) throw new Failure('财务基线账本不一致')
    const requested = cursor
    await withSessionStore((store) => stageFinancialCheckpoint(store, page, requested, settled, guard))
    snapshotId = page.snapshot_id
    cursor = page.next_cursor ?? null
  } while (cursor)

  await runInSessionQueue((store) => activateFinancialCheckpoint(store, bookId, snapshotId, guard))
  return loadFinancialCheckpoint()
}

async function beginForBook() {
  const identity = captureIdentity()
  await ensureRepositoryReady()
  checkBook(identity)
  return { identity, guard: () => checkBook(identity) }
}

function checkBook(identity: SessionIdentity) {
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换')
}
