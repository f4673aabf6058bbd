import type { TransactionRow } from '@/ledger/types'
import type { SettlementReport } from '@/protocol/settlement'
import type { Book, Entry } from './book'
import type { Person } from './accounts'

/** Somebody asks the server to do something to a book by itself. */
export interface Asked<Body = unknown> {
  person: Person
  book: Book
  /** What else the address names. */
  id: string
  body: Body
  /** What the server has at this moment. */
  server: {
    entries(): Promise<Map<string, Entry>>
    /** Who made each record. */
    authors: () => Promise<Map<string, string>>
    bin(): Promise<TransactionRow[]>
    settlement(month: string): Promise<SettlementReport>
  }
}

/** How the model follows what the server does. */
export interface Work {
  /** Takes over what is done so far: in the midst of it the server may hear others. */
  follow?(): Promise<void>
  /** Without an answer it can't be done. */
  end(answer?: object): Promise<void> | void
}
