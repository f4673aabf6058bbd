/*
 * Binds the sync requests to the functions that answer them. The pushing routes hand over the user
 * alone, while the others work on the one book that `serve` passes in after the right to view was
 * asked for. What is left to decide here is how large a body may be, how many rows a page holds
 * and whether a checkpoint has to be sent at all.
 */
import { DownloadQuestion } from '@/protocol/downloads'
import { DeltaQuestion } from '@/protocol/feed'
import { MutationQuestion, SyncPushBatch } from '@/protocol/push'
import { RecoveryQuestion } from '@/protocol/recovery-snapshot'
import type { Household } from '../household'
import { LONGEST_PUSH } from '../requests/memory'
import { serve, type App } from '../requests/serve'
import { readBootstrapPage } from './bootstrap'
import { checkpointValidator, readCheckpointPage } from './checkpoint'
import { cancelEvents, readStates } from './event-states'
import { readFeedPage } from './feed'
import { pushEvents } from './push'
import { readRecoverySnapshot } from './recovery-snapshot'

const MOST_ROWS = 500
/** Whatever was pushed can be asked about, with the book's id beside it. */
const ASKS_ABOUT_PUSH = { needs: 'view', takes: MutationQuestion, bodyLimit: LONGEST_PUSH + 2 ** 10 } as const

/** A push names no book: its events may belong to several. */
export function pushRoutes(app: App, { database }: Household) {
  const rules = { takes: SyncPushBatch, bodyLimit: LONGEST_PUSH }
  // Both paths share one handler and the same rules, so a change here reaches the two of them.
  for (const name of ['POST /api/sync/batch-push', 'POST /api/sync/batch-push-conditional'] as const) {
    serve(app, name, rules, async ({ body, user }) => ({
      data: await pushEvents(database, user.id, body.events),
    }))
  }
}

export function syncRoutes(app: App, { database, pasts }: Household) {
  serve(app, 'GET /api/sync/delta', { needs: 'view', asks: DeltaQuestion }, ({ book, query }) => ({
    data: { ...readFeedPage(database, book, query.since_seq ?? 0, rowsOf(query)), past: pasts.present() },
  }))

  // `past` stands beside the fields of the page here, whereas the delta route puts it inside
  // `data`.
  serve(app, 'GET /api/sync/bootstrap', { needs: 'view', asks: DownloadQuestion }, ({ book, query }) => ({
    ...readBootstrapPage(database, book, query.cursor, rowsOf(query)),
    past: pasts.present(),
  }))

  serve(
    app,
    'GET /api/sync/financial-checkpoint',
    { needs: 'view', asks: DownloadQuestion },
    ({ book, query, headers }, reply) => {
      // The validator is made from the book's present sequence, so any step of that sequence makes
      // the device's copy count as outdated.
      const isKnown = headers['if-none-match'] === checkpointValidator(book.id, book.seq)
      // A request with a cursor is in the middle of a download and needs its page, even when the
      // validator still matches.
      if (isKnown && !query.cursor) return reply.code(304).send()
      return { data: readCheckpointPage(database, book, query.cursor, rowsOf(query)) }
    },
  )

  serve(app, 'POST /api/sync/mutation-status', ASKS_ABOUT_PUSH, ({ book, body, user }) =>
    readStates(database, user.id, book.id, body),
  )
  serve(app, 'POST /api/sync/cancel-mutations', ASKS_ABOUT_PUSH, ({ book, body, user }) =>
    cancelEvents(database, user.id, book.id, body),
  )

  serve(
    app,
    'POST /api/sync/recovery-snapshot',
    { needs: 'view', takes: RecoveryQuestion },
    ({ book, body }) => ({
      data: readRecoverySnapshot(database, book, body),
    }),
  )
}

/**
 * Keeps the page size between 1 and 500: no limit gives 500, 0 gives 1 and 9000 gives 500.
 */
const rowsOf = ({ limit = MOST_ROWS }) => Math.min(Math.max(limit, 1), MOST_ROWS)
