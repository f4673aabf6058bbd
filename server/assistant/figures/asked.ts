import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'

/** A message, and the book that it is about. */
export interface Asked {
  database: Database
  book: Membership
  message: string
  today: string
}
