import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { numberField, textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { checkpointValidator, readCheckpointPage } from './checkpoint'
import { cancelEvents, readStates } from './event-states'
import { readFeedPage } from './feed'
import { pushEvents } from './push'
import { readRecoverySnapshot } from './recovery-snapshot'
import { readSnapshotPage } from './snapshot-pages'

const MOST_EVENTS = 500
const MOST_ROWS = 500
const LARGEST_PUSH = 16 * 2 ** 20

interface EventsBody {
  events?: unknown
  include_transfer_history?: boolean
}

/** A push names no book: its events may belong to several. */
export function pushRoutes(app: FastifyInstance, database: Database) {
  for (const path of ['/api/sync/batch-push', '/api/sync/batch-push-conditional']) {
    app.post<{ Body: EventsBody | null }>(path, { bodyLimit: LARGEST_PUSH }, ({ body, user }) => {
      const events = body?.events
      if (!Array.isArray(events) || events.length > MOST_EVENTS) {
        throw new Refusal(422, '每批同步最多 500 个操作')
      }
      return { data: pushEvents(database, user.id, events) }
    })
  }
}

export function syncRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/sync/delta', ({ book, query }) => ({
    data: readFeedPage(database, book, numberField(query, 'since_seq', 0), limitOf(query)),
  }))

  app.get('/api/sync/bootstrap', ({ book, query }) => {
    const page = readSnapshotPage(database, book, textField(query, 'cursor'), limitOf(query))
    const { snapshot_id, seq, rows, next_cursor } = page
    const has_more = next_cursor !== null
    return { book_id: book.id, snapshot_id, anchor_seq: seq, observed_seq: seq, rows, has_more, next_cursor }
  })

  app.get('/api/sync/financial-checkpoint', ({ book, query, headers }, reply) => {
    const cursor = textField(query, 'cursor')
    const isKnown = headers['if-none-match'] === checkpointValidator(book.id, book.seq)
    if (isKnown && !cursor) return reply.code(304).send()
    return { data: readCheckpointPage(database, book, cursor, limitOf(query)) }
  })

  app.post<{ Body: EventsBody }>('/api/sync/mutation-status', ({ book, body, user }) => ({
    book_id: book.id,
    results: readStates(database, user.id, body.events, body.include_transfer_history),
  }))

  app.post<{ Body: EventsBody }>('/api/sync/cancel-mutations', ({ book, body, user }) => ({
    book_id: book.id,
    results: cancelEvents(database, user.id, body.events),
  }))

  app.post('/api/sync/recovery-snapshot', ({ book, body }) => ({
    data: readRecoverySnapshot(database, book, body),
  }))
}

const limitOf = (query: unknown) => Math.min(Math.max(numberField(query, 'limit', MOST_ROWS), 1), MOST_ROWS)
