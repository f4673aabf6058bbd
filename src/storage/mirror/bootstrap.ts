import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { BootstrapPage } from '@/protocol/downloads'
import {
  bootstrapKey,
  cacheRevisionKey,
  cursorKey,
  entryCacheKey,
  observedKey,
  wholeSeqKey,
} from '../store/meta-keys'
import { chunksOf } from '../store/chunks'
import type { BootstrapState } from '../store/meta-values'
import { bookRange } from '../store/snapshot'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { knownVersion, readMirrorRows, writeMirrorRow } from './mirror-row'
import { putRemoteReview } from './remote-review'
import { removeStagedRows, snapshotRange } from './staged-rows'

const LONGEST_PAGE = 500

/** So few that the page can draw in between. */
const ROWS_AT_ONCE = 100

export async function bootstrapState(store: LocalStore, bookId: string): Promise<BootstrapState | null> {
  const state = await store.trackedTransaction(['meta'], 'readonly', ({ meta }) =>
    meta.value(bootstrapKey(bookId)),
  )
  return state ?? null
}

/** Keeps one page beside the ledger. `cursor` is the one with which the page was asked for. */
export async function stageBootstrapPage(
  store: LocalStore,
  page: BootstrapPage,
  cursor: string | null | undefined,
  guard: () => void,
) {
  if (!isValidPage(page)) throw new Failure('全量恢复页面无效，未修改账本')
  const { book_id, snapshot_id, anchor_seq, observed_seq, rows, has_more, next_cursor } = page
  await store.trackedTransaction(['meta', 'bootstrap_rows'], 'readwrite', async (transaction) => {
    const [revision = 0, state, seen = 0] = await Promise.all([
      transaction.meta.value(cacheRevisionKey(book_id)),
      transaction.meta.value(bootstrapKey(book_id)),
      transaction.meta.value(cursorKey(book_id)),
    ])
    guard()
    const continues =
      state?.snapshot_id === snapshot_id && state.next_cursor === cursor && state.anchor_seq === anchor_seq
    // The feed does not tell again what happened until then: an older download would bring back what was deleted.
    if (cursor ? !continues : anchor_seq < seen) {
      throw new Failure('恢复分页已过期或被另一标签推进，请重新加载')
    }

    if (!cursor) await removeStagedRows(transaction, 'bootstrap_rows', book_id, snapshot_id)
    for (const some of chunksOf(rows)) {
      for (const row of some) {
        transaction.put('bootstrap_rows', { book_id, snapshot_id, id: row.id, row, observed_seq })
      }
      await transaction.pause()
    }
    transaction.meta.set(bootstrapKey(book_id), {
      snapshot_id,
      anchor_seq,
      started_cache_revision: cursor ? state!.started_cache_revision : revision,
      next_cursor,
      completed: false,
      again: state?.completed || state?.again,
      ready: !has_more,
    })
  })
}

/**
 * Puts a complete download in the place of the book's rows, except where something newer stands. With `replaces` it also
 * takes the place of higher versions, which the server has lost.
 */
export async function finishBootstrap(
  store: LocalStore,
  bookId: string,
  snapshotId: string,
  guard: () => void,
  replaces = false,
) {
  await store.trackedTransaction(
    ['transactions', 'conflicts', 'meta', 'bootstrap_rows'],
    'readwrite',
    async (transaction) => {
      const [state, cursor = 0] = await Promise.all([
        transaction.meta.value(bootstrapKey(bookId)),
        transaction.meta.value(cursorKey(bookId)),
      ])
      guard()
      if (!state?.ready || state.snapshot_id !== snapshotId) {
        throw new Failure('全量恢复尚未完整，游标保持原值')
      }
      if (state.completed) return
      transaction.touchAll()
      await removeVanishedRows(transaction, bookId, state, replaces)
      await takeStagedRows(transaction, bookId, snapshotId, replaces)
      transaction.deleteRange('bootstrap_rows', snapshotRange(bookId, snapshotId))
      const reached = Math.min(state.anchor_seq, await seqOfLists(transaction, bookId))
      if (reached > cursor) {
        transaction.meta.set(cursorKey(bookId), reached)
        transaction.meta.set(wholeSeqKey(bookId), reached)
      }
      transaction.meta.set(bootstrapKey(bookId), { ...state, completed: true })
    },
  )
}

/** The download brings records only: what has happened to categories and accounts since they were listed is still to come. */
async function seqOfLists({ meta }: StoreTransaction, bookId: string): Promise<number> {
  const [categories, accounts] = await Promise.all([
    meta.value(entryCacheKey(bookId, 'category')),
    meta.value(entryCacheKey(bookId, 'account')),
  ])
  return Math.min(categories?.observed_seq || Infinity, accounts?.observed_seq || Infinity)
}

/**
 * Removes what the server no longer had, unless the device has seen it there since. What the server has lost may come back in
 * any version.
 */
async function removeVanishedRows(
  transaction: StoreTransaction,
  bookId: string,
  state: BootstrapState,
  replaces: boolean,
) {
  const { snapshot_id, anchor_seq, started_cache_revision } = state
  for await (const page of transaction.pages('transactions', bookRange(bookId), ROWS_AT_ONCE)) {
    if (!page.length) return
    const ids = page.map((row) => row.id)
    const [rows, staged] = await Promise.all([
      readMirrorRows(transaction, bookId, ids),
      stagedIds(transaction, bookId, snapshot_id, ids[0]!, ids.at(-1)!),
    ])
    for (const row of rows) {
      const { value = 0, cache_revision = 0 } = row.observed ?? {}
      const isNewer = value > anchor_seq || cache_revision > started_cache_revision
      if (staged.has(row.id) || row.isWaiting || isNewer) continue
      const observed = {
        key: observedKey(bookId, row.id),
        value: anchor_seq,
        row_version: replaces ? undefined : row.local?.version,
      }
      writeMirrorRow(transaction, { ...row, local: undefined, observed })
    }
  }
}

async function takeStagedRows(
  transaction: StoreTransaction,
  bookId: string,
  snapshotId: string,
  replaces: boolean,
) {
  for await (const page of transaction.pages(
    'bootstrap_rows',
    snapshotRange(bookId, snapshotId),
    ROWS_AT_ONCE,
  )) {
    if (!page.length) return
    const rows = await readMirrorRows(
      transaction,
      bookId,
      page.map((record) => record.id),
    )
    for (const [index, { row: listed, observed_seq }] of page.entries()) {
      const row = rows[index]!
      if (row.isWaiting) keepForLater(transaction, bookId, listed, observed_seq)
      const isOld = (row.observed?.value ?? 0) > observed_seq || (listed.version ?? 0) < knownVersion(row)
      if (row.isWaiting || (isOld && !replaces)) continue
      const observed = { key: observedKey(bookId, row.id), value: observed_seq }
      const local: TransactionRow = { ...listed, sync_status: 'synced' }
      writeMirrorRow(transaction, { ...row, local, observed })
    }
  }
}

/** The feed will not tell it again, and it is needed when the waiting change is booked or refused. */
function keepForLater(transaction: StoreTransaction, bookId: string, row: TransactionRow, seq: number) {
  const change = { seq, entity_type: 'transaction', entity_id: row.id, action: 'UPDATE', payload: row }
  putRemoteReview(transaction, bookId, change, `${seq}:${row.id}`)
}

async function stagedIds(
  transaction: StoreTransaction,
  bookId: string,
  snapshotId: string,
  first: string,
  last: string,
): Promise<Set<string>> {
  const range = IDBKeyRange.bound([bookId, snapshotId, first], [bookId, snapshotId, last])
  const keys = await transaction.keys('bootstrap_rows', range)
  return new Set(keys.map((key) => (key as string[])[2]!))
}

function isValidPage(page: BootstrapPage): boolean {
  const { book_id, snapshot_id, anchor_seq, observed_seq, rows, has_more, next_cursor } = page
  return Boolean(
    book_id &&
    snapshot_id &&
    Number.isSafeInteger(anchor_seq) &&
    anchor_seq >= 0 &&
    Number.isSafeInteger(observed_seq) &&
    observed_seq >= anchor_seq &&
    Array.isArray(rows) &&
    rows.length <= LONGEST_PAGE &&
    rows.every((row) => row.id && row.book_id === book_id && !isDeletedRow(row)) &&
    Boolean(has_more) === Boolean(next_cursor),
  )
}
