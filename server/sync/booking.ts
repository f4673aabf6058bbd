import { Failure } from '@/base/failure'
import type { AddressedEvent } from '@/protocol/events'
import type { Membership } from '../requests/membership'
import type { Journal } from '../journal/journal'
import type { Database } from '../database/database'

/** An event at work on its book. */
export interface Booking {
  event: AddressedEvent
  book: Membership
  journal: Journal
  database: Database
}

/** Why an event is never booked. Whatever it had changed is undone. */
export class Rejection extends Failure {
  constructor(
    code:
      'INVALID' | 'FORBIDDEN' | 'BOOK_LEFT' | 'KEY_MISMATCH' | 'NOT_FOUND' | 'EXISTS' | 'CHANGED' | 'IN_USE',
    message: string,
  ) {
    super(message, { code })
  }
}
