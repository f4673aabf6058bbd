import { onTestFinished, vi } from 'vitest'
import { answerRequests, refusal, type SentRequest } from '../test-household'

/**
 * A server that keeps one numbered feed of changes, for the tests of the engine. `interrupt` sees each request first
 * and may answer in its place.
 */
export function startSyncServer() {
  const feed: any[] = []
  const outcomes = new Map<string, any>()
  const server = {
    feed,
    /** Codes by the note of a record: what the server refuses. */
    refuses: {} as Record<string, string>,
    pageSize: 500,
    past: undefined as string | undefined,
    categories: [] as unknown[],
    interrupt: undefined as ((request: SentRequest) => unknown) | undefined,
    sent: [] as SentRequest[],
    /** What else it answers, by method and path. */
    answers: {} as Record<string, () => unknown>,
    paths: () => server.sent.map(({ path }) => path.replace('/api/sync/', '')),
  }

  function book({ sync_id, action, entity_type, payload }: any) {
    const code = server.refuses[payload.notes]
    if (code) return { sync_id, code, message: '不收' }
    const ids: string[] = payload.related_ids ?? [payload.id]
    for (const entity_id of ids) {
      const row = { ...payload, id: entity_id, version: payload.version + (action === 'UPDATE' ? 1 : 0) }
      feed.push({
        seq: feed.length + 1,
        entity_type,
        entity_id,
        action,
        payload: row,
        client_mutation_id: sync_id,
      })
    }
    return undefined
  }

  function push({ body }: SentRequest) {
    for (const event of body.events) {
      if (!outcomes.has(event.sync_id)) outcomes.set(event.sync_id, book(event))
    }
    const ids: string[] = body.events.map((event: any) => event.sync_id)
    const data = {
      processed_sync_ids: ids.filter((id) => !outcomes.get(id)),
      rejected: ids.flatMap((id) => outcomes.get(id) ?? []),
    }
    return { data }
  }

  function delta({ query }: SentRequest) {
    const waiting = feed.filter(
      ({ seq, payload }) => seq > Number(query.since_seq) && payload.book_id === query.book_id,
    )
    const changes = waiting.slice(0, server.pageSize)
    const latest_seq = changes.at(-1)?.seq ?? Number(query.since_seq)
    return {
      data: {
        book_id: query.book_id,
        changes,
        latest_seq,
        has_more: waiting.length > changes.length,
        past: server.past,
      },
    }
  }

  const answers: Record<string, (request: SentRequest) => unknown> = {
    'GET /api/health': () => ({ status: 'ok', past: server.past }),
    'GET /api/categories': () => server.categories,
    'GET /api/accounts': () => [],
    'GET /api/sync/bootstrap': ({ query }) => ({
      book_id: query.book_id,
      snapshot_id: 'empty',
      anchor_seq: 0,
      observed_seq: 0,
      rows: [],
      has_more: false,
    }),
    'POST /api/sync/batch-push': push,
    'GET /api/sync/delta': delta,
    'POST /api/sync/mutation-status': ({ body }) => ({
      book_id: body.book_id,
      results: body.events.map(({ sync_id }: any) => ({
        sync_id,
        matched_request: true,
        state: outcomes.has(sync_id) ? (outcomes.get(sync_id) ? 'FAILED' : 'COMPLETED') : 'NOT_RECEIVED',
      })),
    }),
  }
  const guarded = Object.entries(answers).map(([name, answer]) => [
    name,
    async (request: SentRequest) => (await server.interrupt?.(request)) ?? answer(request),
  ])
  server.sent = answerRequests(Object.assign(server.answers, Object.fromEntries(guarded)))
  return server
}

/**
 * For the rest of a test each answer comes so many seconds after its request, if that is still waited for. A second passes
 * here in ten milliseconds.
 */
export function slowLine(seconds: number) {
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  const clock = vi.spyOn(AbortSignal, 'timeout').mockImplementation((patience) => timeout(patience / 100))
  onTestFinished(() => clock.mockRestore())
  const answer = fetch
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    await new Promise((resolve) => setTimeout(resolve, seconds * 10))
    options.signal?.throwIfAborted()
    return answer(address, options)
  })
}

export const lineCut = () => Promise.reject(new TypeError('Failed to fetch'))
export const busy = () => refusal(503)
