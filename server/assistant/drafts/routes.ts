import { randomUUID } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { formatLocalDate } from '@/ledger/calendar'
import { TextDraftCommit, TextDraftPatch, TextDraftRequest } from '@/protocol/ai-drafts'
import { requireMembership } from '../../books/require-book'
import { assertMay } from '../../books/rights'
import type { Household } from '../../household'
import { bookRecords } from '../../records/book-records'
import { Refusal } from '../../requests/refusal'
import { serve, type App } from '../../requests/serve'
import { closeDraftList } from '../chat/draft-list'
import { readSurroundings } from '../reading/draft-records'
import { createPictureReader } from '../../pictures/read-pictures'
import { receiptWorker } from './receipts/receipt-drafts'
import { pictureRoutes } from './picture-routes'
import { screenshotWorker } from './screenshots/import-batches'
import { recordOf } from '../reading/compose-draft'
import { changeDraft, commitDraft, requireDraft } from './drafts'
import { createJobs, type Jobs } from './jobs'
import { describeTextDraft, requestTextDraft, textWorker, type TextDraft } from './text-drafts'
import { changeItems, draftsOf } from './text-items'

export function draftRoutes(app: App, household: Household) {
  const { database } = household
  const read = createPictureReader(app)
  const jobs = createJobs(app, database, {
    text: textWorker(household),
    receipt: receiptWorker(household, read),
    screenshot: screenshotWorker(household, read),
  })
  jobRoutes(app, jobs)
  pictureRoutes(app, household, jobs)

  serve(app, 'POST /api/v1/ai/text-drafts', { takes: TextDraftRequest }, (request) => {
    const { body, user } = request
    const book = requireMembership(database, user.id, body.book_id)
    assertMay(book, 'view')
    return requestTextDraft({ models: household, jobs }, book, body, keyOf(request))
  })

  const requireText = (userId: string, id: string) =>
    requireDraft<TextDraft['request'], NonNullable<TextDraft['result']>>(database, userId, 'text', id)

  serve(app, 'GET /api/v1/ai/text-drafts/:id', {}, ({ params, user }) =>
    describeTextDraft(database, requireText(user.id, params.id).draft),
  )

  serve(app, 'PATCH /api/v1/ai/text-drafts/:id', { takes: TextDraftPatch }, ({ params, body, user }) => {
    const { draft, book } = requireText(user.id, params.id)
    const changed = changeDraft(database, draft, body.version, (result) => ({
      ...result,
      items: changeItems(result.items, body.items, book.currency),
    }))
    return describeTextDraft(database, changed)
  })

  serve(
    app,
    'POST /api/v1/ai/text-drafts/:id/commit',
    { takes: TextDraftCommit },
    ({ params, body, user }) => {
      const own = requireText(user.id, params.id)
      return commitDraft(database, own, body.version, ({ request, result }) => {
        const { book } = own
        const surroundings = readSurroundings({ database, book, today: formatLocalDate() })
        const items = changeItems(result!.items, body.items, book.currency)
        const drafts = draftsOf(items, surroundings, body.default_account_id)
        if (!drafts.length) throw new Refusal(422, '请至少勾选一笔')
        if (request.answer_id) closeDraftList(database, book, request.answer_id, drafts)
        const records = drafts.map((draft) => recordOf(draft, 'AI_TEXT'))
        return bookRecords(database, book, records)
      })
    },
  )
}

function jobRoutes(app: App, jobs: Jobs) {
  serve(app, 'GET /api/v1/ai/jobs/:id', {}, ({ params, user }) => jobs.find(user.id, params.id))
  serve(app, 'POST /api/v1/ai/jobs/:id/retry', {}, ({ params, user }) => jobs.retry(user.id, params.id))
  serve(app, 'POST /api/v1/ai/jobs/:id/cancel', {}, ({ params, user }) => jobs.cancel(user.id, params.id))
}

/** By its key a request is known that comes again. One without a key comes once. */
const keyOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  String(headers['idempotency-key'] ?? randomUUID())
