import { Failure } from '@/base/failure'
import type { MetadataKind } from '@/ledger/types'
import { announce } from '@/platform/events'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { applyDeltaPage, getSyncCursor } from '@/storage/intake'
import { broadcastSyncMessage } from '@/storage/sync-bus'
import { receiveBooks } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { openLedger } from '../books/writable-book'
import { getAuthToken } from '../login/credentials'
import { completeEntryList } from '../metadata/entry-metadata'
import { agreeOnPast } from './past'
import { fetchDeltaPage } from './sync-requests'

const MOST_PAGES = 20

/**
 * Brings what changed on the server since the last time. `completed` is false while more waits there, or when the line
 * broke; what has arrived by then stays.
 */
export async function pullDeltaChanges() {
  const run = { count: 0, latest_seq: 0, completed: false }
  if (!getAuthToken()) return run
  let identity = captureIdentity()
  try {
    identity = await openLedger()
    for (let pages = 0; !run.completed && pages < MOST_PAGES; pages++) {
      const { count, hasMore } = await pullPage(identity)
      run.count += count
      run.completed = !hasMore
    }
  } catch (error) {
    console.warn('[DeltaSync] 增量拉取发生网络异常，将在下次网络就绪时重试:', error)
  }

  const { bookId } = identity
  run.latest_seq = getSyncCursor(bookId)
  if (run.count && isIdentityCurrent(identity)) {
    const { count, latest_seq } = run
    broadcastSyncMessage('delta_applied', { book_id: bookId, latest_seq, count })
    announce('sync:delta_applied', { count, latest_seq })
  }
  return run
}

async function pullPage(identity: SessionIdentity) {
  const { bookId } = identity
  const cursor = getSyncCursor(bookId)
  const { data: page } = await fetchDeltaPage(bookId, cursor)
  assertSameBook(identity, '账号或账本已切换，取消旧增量响应')
  if (!page) throw new Failure('云端未返回增量确认')
  if (page.book_id !== bookId) throw new Failure('增量响应账本不一致')
  await agreeOnPast(bookId, page.past)

  const { changes } = page
  await Promise.all([requireEntryList('category'), requireEntryList('account')])
  // What each member may do stands in the list of books alone. Nobody would ask for it again once this page is taken in.
  if (changes.some(({ entity_type }) => entity_type === 'member')) await receiveBooks()
  assertSameBook(identity, '账本已切换，取消旧增量响应')

  const count = await applyDeltaPage(changes, page.latest_seq, bookId)
  if (page.has_more && getSyncCursor(bookId) <= cursor) throw new Failure('增量游标没有推进')
  if (page.has_more && !changes.length) throw new Failure('增量页面为空但仍有后续数据')
  return { count, hasMore: page.has_more }
}

/** The feed tells only what changes: a list that is missing here would stay so, and one change would pass for the whole. */
async function requireEntryList(kind: MetadataKind) {
  if (!(await completeEntryList(kind))) throw new Failure('分类与账户尚未下载完整')
}
