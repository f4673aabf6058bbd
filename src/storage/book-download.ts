import { Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import type { BootstrapPage } from '@/protocol/downloads'
import { captureIdentity, isIdentityCurrent } from './identity'
import { bootstrapState, finishBootstrap, stageBootstrapPage } from './mirror/bootstrap'
import { ensureRepositoryReady, runInSessionQueue, withSessionStore } from './session'
import { broadcastOutboxChange } from './sync-bus'

type PageReader = (bookId: string, cursor: string | undefined, limit: number) => Promise<BootstrapPage>

const PAGE_SIZE = 500

/**
 * Downloads a whole book, once. The pages wait beside the ledger until all are there. What was cut off goes on where
 * it stopped; `force` begins anew, also when the book is complete, and replaces whatever the server has in another version.
 */
export async function runBootstrap(bookId: string, readPage: PageReader, force = false) {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const guard = () => {
    if (!isIdentityCurrent(identity) || identity.bookId !== bookId) {
      throw new Failure('账号或账本已切换，完整恢复已停止')
    }
  }
  guard()
  const finish = async (snapshotId: string) => {
    await runInSessionQueue(
      (store) => finishBootstrap(store, bookId, snapshotId, guard, force),
      broadcastOutboxChange,
    )
  }

  const state = force ? null : await withSessionStore((store) => bootstrapState(store, bookId))
  if (state?.completed) return
  if (state?.ready) return finish(state.snapshot_id)

  const readChecked = async (cursor?: string) => {
    const page = await readPage(bookId, cursor, PAGE_SIZE)
    guard()
    if (page.book_id !== bookId) throw new Failure('云端返回了其他账本恢复页面')
    return page
  }

  let cursor = state?.next_cursor || undefined
  let page = await readChecked(cursor).catch((error) => {
    guard()
    if (!cursor || isBrokenLine(error)) throw error
    // The server no longer knows where the last download stopped.
    cursor = undefined
    return readChecked()
  })
  for (;;) {
    const staged = page
    const requested = cursor
    await withSessionStore((store) => stageBootstrapPage(store, staged, requested, guard))
    const { rows, has_more } = page
    announce('sync:bootstrap_progress', {
      user_id: identity.userId,
      book_id: bookId,
      count: rows.length,
      has_more,
    })
    cursor = page.next_cursor || undefined
    if (!cursor) break
    page = await readChecked(cursor)
  }
  await finish(page.snapshot_id)
  announce('sync:bootstrap_completed', { user_id: identity.userId, book_id: bookId })
}

/** The browser's own errors, unlike a refusal by the server, tell of a lost connection or a late answer. */
const isBrokenLine = (error: unknown) => error instanceof TypeError || error instanceof DOMException
