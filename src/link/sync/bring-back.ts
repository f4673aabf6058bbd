import { Failure } from '@/base/failure'
import { deedOf } from '@/ledger/transfer-legs'
import { storedUserId } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import type { Capabilities } from '@/protocol/recovery-snapshot'
import { runBootstrap } from '@/storage/book-download'
import type { SessionIdentity } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { forgetSeen, markPicturesUnsent, readHeldBook, type HeldRecord } from '@/storage/lost-past'
import { bytesOf } from '@/storage/push-batch'
import { chunksOf } from '@/storage/store/chunks'
import { getMetadataRevision } from '@/storage/views'
import { getCachedBooks, refreshBooks } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { KINDS, receiveList, takeList } from '../metadata/server-lists'
import { REFUSED } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { settleUnanswered } from './settle-unanswered'
import { fetchBootstrapPage } from './sync-requests'

const NAMED_AT_ONCE = 1_000
const SENT_AT_ONCE = 200
const MOST_PEOPLE = 100
/** On a line of 35 kbit/s this takes half the time that it has. */
const MOST_BYTES = 2 ** 16
const FAILED = '云端暂时无法收回账目'
const MAY_NOT_ADD =
  '您记过的一些账还没有回到云端，而您现在没有在这个账本记账的权限。请管理员允许您记账，它们会自己补上'
const way = { patience: 30_000 }

/**
 * Gives the server what it lacks of all that it had once booked in a book. It takes nothing twice, and from whoever may not edit
 * only what is new to it, and their own. Whoever may not even add keeps such records until they may, or others have brought them.
 */
export async function bringBack(book_id: string, { add, edit }: Capabilities) {
  const { entries, records } = await readHeldBook(book_id)
  const wanted = new Set<string>()
  for (const some of chunksOf(add && edit ? records : ownAmong(records), NAMED_AT_ONCE)) {
    const body = { records: some.map(({ id, version }) => ({ id, version })) }
    const answer = await ask('POST /api/sync/past/wanted', { book_id, body }, FAILED, way)
    for (const id of answer.wanted) wanted.add(id)
  }
  if (!add) {
    if (wanted.size) throw new Failure(MAY_NOT_ADD, { code: REFUSED })
    return
  }

  // First what the records stand on. Servers of earlier versions take it only from those who may edit.
  if (edit || wanted.size) {
    const body = { ...entries, people: peopleOf(book_id), seen_seq: getSyncCursor(book_id) }
    await ask('POST /api/sync/past/entries', { book_id, body }, FAILED, way)
  }
  for (const page of pagesOf(deedsAmong(records, wanted))) {
    await ask('POST /api/sync/past/records', { book_id, body: { records: page } }, FAILED, way)
  }

  await markPicturesUnsent(book_id)
  announce('sync:attachments_changed')
}

/** Whoever is or was in the book, as this device last heard of them. */
const peopleOf = (bookId: string) =>
  getCachedBooks()
    .find(({ id }) => id === bookId)
    ?.creators?.flatMap(({ creator_id, ...shown }) => (creator_id ? { creator_id, ...shown } : []))
    .slice(0, MOST_PEOPLE)

/** What the person has recorded, each as if it were new: a version that the server has is not theirs to change. */
function ownAmong(records: HeldRecord[]): HeldRecord[] {
  const userId = storedUserId()
  const own = records.filter(({ creator_id = userId }) => creator_id === userId)
  return own.map((record) => ({ ...record, version: 1 }))
}

/** From now on the device holds what the server does, and what waits to be sent. */
export async function takeAnew(identity: SessionIdentity) {
  const { bookId } = identity
  assertSameBook(identity)
  await settleUnanswered(bookId)
  for (const list of ['categories', 'accounts'] as const) {
    const revision = getMetadataRevision(KINDS[list])
    const received = await receiveList(list, bookId)
    assertSameBook(identity)
    const isTaken = received && (await takeList(list, received, identity, revision))
    if (!isTaken) throw new Failure('分类与账户尚未下载完整')
  }
  assertSameBook(identity)
  await forgetSeen(bookId)
  await runBootstrap(bookId, fetchBootstrapPage, true)
  // What somebody may do there is the backup's, too.
  await refreshBooks()
}

/** The wanted records, the two of a transfer together. */
function deedsAmong(records: HeldRecord[], wanted: Set<string>): Iterable<HeldRecord[]> {
  const deeds = new Map<string, HeldRecord[]>()
  for (const record of records) if (wanted.has(record.id)) deeds.set(deedOf(record), [])
  for (const record of records) deeds.get(deedOf(record))?.push(record)
  return deeds.values()
}

function* pagesOf(deeds: Iterable<HeldRecord[]>): Generator<HeldRecord[]> {
  let page: HeldRecord[] = []
  let size = 0
  for (const deed of deeds) {
    const bytes = bytesOf(deed)
    if (page.length && (page.length + deed.length > SENT_AT_ONCE || size + bytes > MOST_BYTES)) {
      yield page
      page = []
      size = 0
    }
    page.push(...deed)
    size += bytes
  }
  if (page.length) yield page
}
