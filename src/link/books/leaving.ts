import { Failure } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import { countUnsent, type Unsent } from '@/storage/leave-book'
import { uploadPendingReceipts } from '../sync/receipts'
import { syncNow } from '../sync/sync-engine'
import { removeBookHere } from './left-book'
import { removeFamilyBookMember } from './members'

/** Leaves a book of one's own accord. What the server lacks would be lost to the family, so that goes first. */
export async function leaveFamilyBook(bookId: string): Promise<{ message: string }> {
  if (isAny(await countUnsent(bookId))) {
    await uploadPendingReceipts()
    await syncNow()
  }
  const unsent = await countUnsent(bookId)
  if (isAny(unsent)) {
    const count = unsent.changes + unsent.pictures
    throw new Failure(`您在这个账本还有 ${count} 项改动没有送达云端。请联网同步、核对完毕后再退出。`)
  }
  const answer = await removeFamilyBookMember(bookId, getUserKey())
  const left = await removeBookHere(bookId)
  // Another page has recorded something in the last moment.
  if (left && isAny(left)) announce('books:left', left)
  return answer
}

const isAny = ({ changes, pictures }: Unsent) => changes + pictures > 0
