import { Failure } from '@/base/failure'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { ensureBookReady } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { getAuthToken, hasStoredUser } from '../login/credentials'
import { readJsonResponse } from '../requests/api-errors'
import { send } from '../requests/ask'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { changePlans, mergePlans, NO_PLANS, readPlans, realPlans, takeConfirmedPlans } from './stored-plans'

const MOST_ROUNDS = 5
const REPLACED_MEANWHILE = 412

/** The active book's plans, as far as this device knows them. */
export const getCachedPlans = (): ScheduledPlan[] | undefined => readPlans()?.plans

/**
 * The plans at once when the device knows them; the server's list is asked for meanwhile. Nothing is given when neither
 * could tell.
 */
export async function loadScheduledPlans(): Promise<ScheduledPlan[] | undefined> {
  if (hasStoredUser()) await ensureBookReady()
  const known = getCachedPlans()
  const synced = syncPlans()
  if (known) return known
  await synced
  return getCachedPlans()
}

/** The plans with what other devices have changed. Without an answer they are those that this device knows. */
export async function refreshScheduledPlans(): Promise<ScheduledPlan[] | undefined> {
  if (hasStoredUser()) await ensureBookReady()
  await syncPlans()
  return getCachedPlans()
}

/** Changes the plans of a book, which must still be the active one. The server hears of it as soon as it can. */
export async function saveScheduledPlans(
  bookId: string,
  change: (plans: ScheduledPlan[]) => ScheduledPlan[],
): Promise<ScheduledPlan[]> {
  await ensureBookReady()
  if (bookId !== getActiveBookId()) throw new Failure('账号或账本已切换')
  const plans = changePlans(change)
  void syncPlans()
  return plans
}

/** Never fails: what could not be sent now waits for the next time. */
async function syncPlans() {
  if (!getAuthToken() || !navigator.onLine) return
  const identity = captureIdentity()
  const run = async () => {
    for (let round = 0; round < MOST_ROUNDS && (await exchangePlans(identity)); round++);
  }
  await shareInFlight(requestKey('plans', identity), run).catch((error) => {
    console.debug('[Plans] 定时计划稍后同步:', error)
  })
}

/**
 * The server keeps the list as a whole. What was changed here is laid on the list as it has it now, and sent only if no
 * other device was quicker. Tells whether there is more to send.
 */
async function exchangePlans(identity: SessionIdentity): Promise<boolean> {
  const { bookId: book_id } = identity
  const way = { patience: 8_000 }
  const sent = readPlans() ?? NO_PLANS
  const reply = await send('GET /api/preferences/scheduled-plans', { book_id }, way)
  let confirmed = await readReply(reply, identity)
  if (sent.changed.length) {
    const version = reply.headers.get('ETag')
    const answer = await send(
      'PUT /api/preferences/scheduled-plans',
      { book_id, body: mergePlans(confirmed, sent) },
      { ...way, headers: version ? { 'If-Match': version } : {} },
    )
    if (answer.status === REPLACED_MEANWHILE) return true
    confirmed = await readReply(answer, identity)
  }
  takeConfirmedPlans(confirmed, sent)
  return Boolean(readPlans()?.changed.length)
}

async function readReply(reply: Response, identity: SessionIdentity): Promise<ScheduledPlan[]> {
  const plans = await readJsonResponse(reply, '定时计划未能同步')
  assertSameBook(identity)
  if (!Array.isArray(plans)) throw new Failure('定时计划响应无效')
  return realPlans(plans)
}
