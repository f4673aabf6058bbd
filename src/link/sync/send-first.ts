import { Failure } from '@/base/failure'
import { captureIdentity } from '@/storage/identity'
import { hasUnsentEvents } from '@/storage/outbox'
import { assertSameBook } from '../books/same-book'
import { syncNow } from './sync-engine'

/** Gives the server what waits here, as far as it can be reached. */
export async function sendWaiting() {
  if (hasUnsentEvents()) await syncNow()
}

/** Before the server works on a book, it has to know all that this device knows. `deed` says what it will do. */
export async function sendFirst(deed: string) {
  const identity = captureIdentity()
  await syncNow()
  assertSameBook(identity, '账号或账本已切换，已取消旧响应')
  if (hasUnsentEvents()) throw new Failure(`本机还有账目没有同步，请等首页显示「已同步」后再${deed}`)
}
