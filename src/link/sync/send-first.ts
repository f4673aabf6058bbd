import { Failure } from '@/base/failure'
import { captureIdentity } from '@/storage/identity'
import { hasUnsentEvents } from '@/storage/outbox'
import { assertSameBook } from '../books/same-book'
import { syncNow } from './sync-engine'

const REST_MS = 5_000
let lastTry = -REST_MS

/** Gives the server what waits here, as far as it can be reached. */
export async function sendWaiting() {
  // Those who wait for a sync ask anew after it: what it could not send is no reason for the next one at once.
  if (!hasUnsentEvents() || performance.now() - lastTry < REST_MS) return
  try {
    await syncNow()
  } finally {
    lastTry = performance.now()
  }
}

/** Before the server works on a book, it has to know all that this device knows. `deed` says what it will do. */
export async function sendFirst(deed: string) {
  const identity = captureIdentity()
  await syncNow()
  assertSameBook(identity, '账号或账本已切换，已取消旧响应')
  if (hasUnsentEvents()) throw new Failure(`本机还有账目没有同步，请等首页显示「已同步」后再${deed}`)
}
