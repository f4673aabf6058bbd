import type { DeltaChange, DeltaPage } from '@/protocol/feed'
import { listAccounts } from '../accounting/accounts'
import type { Membership } from '../requests/membership'
import { readCreators } from '../books/creators'
import type { ChangeAction, EntityType } from '../journal/journal'
import { seqFor } from '../journal/sequence'
import type { Database } from '../database/database'
import { fillPage } from './pages'

interface StoredChange {
  seq: number
  entity_type: EntityType
  entity_id: string
  action: ChangeAction
  payload: string
  client_mutation_id: string | null
  creator_id: string
  batch_id: string | null
}

/** A page of all that happened in a book after `sinceSeq`, the devices' own changes included. */
export function readFeedPage(
  database: Database,
  book: Membership,
  sinceSeq: number,
  limit: number,
): Omit<DeltaPage, 'past'> {
  const stored = database.each<StoredChange>(
    `SELECT seq, entity_type, entity_id, action, payload, client_mutation_id, creator_id, batch_id
     FROM changes WHERE book_id = @book AND seq > @since
     UNION ALL
     SELECT repeats.seq, entity_type, entity_id, iif(action = 'DELETE', action, 'UPDATE'), payload,
       nullif(repeats.client_mutation_id, ''), creator_id, batch_id
     FROM repeats JOIN changes ON changes.book_id = repeats.book_id AND changes.seq = change_seq
     WHERE repeats.book_id = @book AND repeats.seq > @since
     ORDER BY seq`,
    { book: book.id, since: sinceSeq },
  )
  const { page: full, next } = fillPage(stored, limit)
  const page = full.slice(0, endOfPage(full, next))
  const has_more = next !== undefined
  const accounts = page.some(isAccount) ? listAccounts(database, book) : []
  const balances = new Map(accounts.map(({ id, current_balance }) => [id, current_balance]))
  const creatorOf = readCreators(database, book.id)

  function describe(entry: StoredChange): DeltaChange {
    const { creator_id, batch_id: _, ...change } = entry
    if (change.action === 'DELETE') return { ...change, payload: null }
    const row = JSON.parse(change.payload)
    if (change.entity_type === 'transaction') Object.assign(row, creatorOf(creator_id))
    if (isAccount(change)) row.current_balance = balances.get(row.id)
    return { ...change, payload: row }
  }

  return {
    book_id: book.id,
    changes: page.map(describe),
    // The device goes on from here, so it must not lie beyond this page.
    latest_seq: has_more ? page.at(-1)!.seq : seqFor(database, book, sinceSeq),
    has_more,
  }
}

/** The two legs of a transfer come on one page, as does all that one event changed, unless it fills a page by itself. */
function endOfPage(page: StoredChange[], next?: StoredChange): number {
  const deed = next && deedOf(next)
  const begin = deed ? page.findIndex((change) => deedOf(change) === deed) : 0
  return begin > 0 ? begin : page.length
}

/** Names what belongs together: what one event changed, or a transfer that the server changed by itself. */
const deedOf = ({ client_mutation_id, batch_id }: StoredChange) => client_mutation_id ?? batch_id

const isAccount = ({ entity_type }: Pick<StoredChange, 'entity_type'>) => entity_type === 'account'
