import type { Membership } from '../books/books'
import type { Journal } from '../books/journal'
import type { Database } from '../database/database'
import type { PushedEvent } from './pushed-event'

/** An event at work on its book. */
export interface Booking {
  event: PushedEvent
  book: Membership
  journal: Journal
  database: Database
}

/** Why an event is never booked. Whatever it had changed is undone. */
export class Rejection extends Error {
  constructor(
    readonly code: 'INVALID' | 'FORBIDDEN' | 'NOT_FOUND' | 'EXISTS' | 'CHANGED' | 'IN_USE',
    message: string,
  ) {
    super(message)
  }
}

/** Applies a rule of the ledger, which refuses with a plain error. */
export function insist<T>(rule: () => T): T {
  try {
    return rule()
  } catch (error) {
    throw new Rejection('INVALID', (error as Error).message)
  }
}
