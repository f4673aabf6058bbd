/*
 * Provides a sample plan and a small server that keeps one list and guards it with a version. A
 * PUT is taken only when its `If-Match` equals the current tag, so a missing header is refused
 * too.
 */
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { refusal, type SentRequest } from '../test-household'

export const rent = (fields: Partial<ScheduledPlan> = {}): ScheduledPlan => ({
  id: 'rent',
  title: '房租',
  type: 'EXPENSE',
  amount: '4500',
  category_id: 'home',
  account_id: 'card',
  cycle: 'DAILY',
  dayOfCycle: 1,
  enabled: true,
  book_id: 'book-1',
  ...fields,
})

/** The server's list, which other devices change as they like. */
export function planServer(plans: ScheduledPlan[] = []) {
  const server = { plans, isDown: false }
  // The list itself serves as its version, so a test that assigns other plans changes the tag as
  // well.
  const etag = () => `"${JSON.stringify(server.plans)}"`
  const answer = ({ method, headers, body }: SentRequest) => {
    if (server.isDown) return refusal(503)
    if (method === 'PUT') {
      if (headers.get('If-Match') !== etag()) return refusal(412)
      server.plans = body
    }
    return new Response(JSON.stringify(server.plans), { headers: { ETag: etag() } })
  }
  const path = '/api/preferences/scheduled-plans'
  return Object.assign(server, { answers: { [`GET ${path}`]: answer, [`PUT ${path}`]: answer } })
}
