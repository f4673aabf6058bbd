import { ScheduledPlans, type ScheduledPlan } from '@/protocol/scheduled-plans'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { digestOf } from '../requests/digest'
import { Refusal } from '../requests/refusal'
import { serve, type App, type Reply } from '../requests/serve'

/** As the devices have written them, whatever stands there. */
export const readPlans = (database: Database, userId: string, bookId: string): string =>
  database.get<{ plans: string }>(
    'SELECT plans FROM scheduled_plans WHERE user_id = ? AND book_id = ?',
    userId,
    bookId,
  )?.plans ?? '[]'

/**
 * The plans of a person for a book, as one list. The devices run them. A device that names the list on which its own is
 * built (`If-Match`) never replaces a newer one.
 */
export function scheduledPlanRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/preferences/scheduled-plans', { needs: 'membership' }, ({ user, book }, reply) =>
    answer(reply, readPlans(database, user.id, book.id)),
  )

  serve(
    app,
    'PUT /api/preferences/scheduled-plans',
    { needs: 'membership', takes: ScheduledPlans },
    ({ user, book, body, headers }, reply) => {
      const replaced = headers['if-match']
      // A proxy that compresses the reply changes what stands around the digest.
      if (replaced && !replaced.includes(digestOf(readPlans(database, user.id, book.id)))) {
        throw new Refusal(412, '定时计划已在另一设备上修改')
      }
      const plans = JSON.stringify(body)
      database.run('INSERT OR REPLACE INTO scheduled_plans VALUES (?, ?, ?)', user.id, book.id, plans)
      return answer(reply, plans)
    },
  )
}

function answer(reply: Reply<ScheduledPlan[]>, plans: string) {
  reply.header('etag', `"${digestOf(plans)}"`)
  return JSON.parse(plans)
}
