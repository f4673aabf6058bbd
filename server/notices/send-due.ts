import type { Database } from '../database/database'
import { countUsers } from '../people/users'

/**
 * Sends the messages whose time has passed. Whoever reads any calls it first, so nothing has to wait for the moment itself.
 * Their gifts count their days from now on, however long the server was off.
 */
export function sendDue(database: Database) {
  database.run(
    `UPDATE notices SET status = 'SENT', sent_at = @now, sent_count = iif(target_type = 'ALL', @everybody, 1)
     WHERE status = 'PENDING' AND coalesce(scheduled_at, @now) <= @now`,
    { now: new Date().toISOString(), everybody: countUsers(database) },
  )
}
