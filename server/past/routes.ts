import { HeldEntries, HeldRecords, PastQuestion } from '@/protocol/past'
import { capabilitiesOf } from '../books/rights'
import type { Household } from '../household'
import { seqFor } from '../journal/sequence'
import { serve, type App } from '../requests/serve'
import { bringBackEntries, bringBackRecords, listWanted } from './bring-back'

const LARGEST_PAGE = 4 * 2 ** 20

/** For devices that have seen what the server lost when its data came back from an older backup. */
export function pastRoutes(app: App, { database, pasts }: Household) {
  serve(app, 'GET /api/sync/past', { needs: 'view', asks: PastQuestion }, ({ book, query }) => {
    const is_known = pasts.isKnown(query.known)
    // Whatever the device has seen there, what happens from now on comes after it.
    if (!is_known) seqFor(database, book, Infinity)
    return { book_id: book.id, past: pasts.present(), is_known, capabilities: capabilitiesOf(book) }
  })

  serve(app, 'POST /api/sync/past/entries', { needs: 'add', takes: HeldEntries }, async ({ book, body }) => {
    await bringBackEntries(database, book, body)
    return { status: 'ok' }
  })

  serve(app, 'POST /api/sync/past/wanted', { needs: 'view', takes: HeldRecords }, ({ book, body }) => ({
    wanted: listWanted(database, book, body.records),
  }))

  serve(
    app,
    'POST /api/sync/past/records',
    { needs: 'add', takes: HeldRecords, bodyLimit: LARGEST_PAGE },
    async ({ book, body }) => {
      await bringBackRecords(database, book, body.records)
      return { status: 'ok' }
    },
  )
}
