import { createHmac } from 'node:crypto'
import type { Database } from '../database/database'

/**
 * Proves whose a book is. Its owner's devices keep this for the day on which the server's data comes back from a backup that
 * is older than their account. Only the server's own key makes it, and that lies in every backup.
 */
export const proveOwnership = (database: Database, phone: string, userId: string, bookId: string): string =>
  createHmac('sha256', database.sealingKey())
    .update(JSON.stringify(['owner', phone, userId, bookId]))
    .digest('base64url')
