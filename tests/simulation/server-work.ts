import type { TransactionRow } from '@/ledger/types'
import type { Person } from './accounts'
import type { Memberships } from './membership'
import type { Model } from './model'
import { readEntries, thingOf } from './screen'
import type { Reply, Request } from './server'
import { addToBudget, bookDraft, importBills, setBudget, settle } from './server-bookings'
import { clear, migrate, restore } from './whole-book'
import type { Asked, Work } from './work'
import type { World } from './world'

const WORKS: [path: RegExp, begin: (asked: Asked<any>) => Work | Promise<Work>][] = [
  [/^\/api\/transactions\/action\/clear-all$/, clear],
  [/^\/api\/transactions\/batch-migrate$/, migrate],
  [/^\/api\/transactions\/restore(?:-all|\/(.+))$/, restore],
  [/^\/api\/books\/.+\/settle$/, settle],
  [/^\/api\/import\/csv-upload$/, importBills],
  [/^\/api\/v1\/ai\/text-drafts\/(.+)\/commit$/, bookDraft],
  [/^\/api\/budgets\/set$/, setBudget],
  [/^\/api\/budgets\/adjust$/, addToBudget],
]

const DONE = 200
const NOT_POSSIBLE = 409

/** Has requests answered, and tells the model what the server does by itself. */
export function followServer({ onPause, story }: World, model: Model, memberships: Memberships) {
  const { ask, settlement, bookOfDraft, isDeleted, isServerRunning } = memberships
  const underWay = new Set<Work>()
  /** The server was killed over it, perhaps after it had written all. */
  const cutOff = new Set<Work>()
  /** What comes again with the same key is not done again. */
  const doneKeys = new Set<string>()

  onPause(async () => {
    // A server that was killed meanwhile no longer counts.
    if (isServerRunning() && !model.isOver) for (const work of underWay) await work.follow?.()
  })

  return async (person: Person, request: Request, answer: () => Promise<Reply | undefined>) => {
    const { path, headers } = request
    if (isServerRunning() && !model.isOver) {
      for (const work of cutOff) {
        cutOff.delete(work)
        await work.follow?.()
      }
    }
    const key = headers['idempotency-key']
    const isForetold = !model.isOver && !(key && doneKeys.has(key))
    const work = isForetold ? await begin(person, request) : undefined
    if (!work) return answer()
    underWay.add(work)
    const reply = await answer()
    underWay.delete(work)
    if (!reply) cutOff.add(work)
    story.tell(person.name, 'asks for', path, 'and hears', reply?.status ?? 'nothing')
    if (model.isOver || (reply?.status !== DONE && reply?.status !== NOT_POSSIBLE)) return reply
    if (key && reply.status === DONE) doneKeys.add(key)
    await work.follow?.()
    await work.end(reply.status === DONE ? JSON.parse(reply.body) : undefined)
    return reply
  }

  function begin(person: Person, { method, path, body }: Request): Work | Promise<Work> | undefined {
    const { pathname, searchParams } = new URL(path, 'http://server')
    const work = WORKS.find(([pattern]) => method === 'POST' && pattern.test(pathname))
    if (!work) return undefined
    const [pattern, start] = work
    const [, id = ''] = pattern.exec(pathname)!
    const bookId = searchParams.get('book_id') ?? bookOfDraft(id) ?? pathname.split('/')[3]!
    if (isDeleted(bookId)) return undefined
    return start({
      person,
      book: model.books.get(bookId)!,
      id,
      body: typeof body === 'string' ? JSON.parse(body) : body,
      server: {
        entries: async () => readEntries((await ask('/api/sync/bootstrap', bookId)).body.rows),
        authors: async () => {
          const { rows } = (await ask('/api/sync/bootstrap', bookId)).body
          return new Map(rows.map((row: TransactionRow) => [thingOf(row), row.creator_id]))
        },
        bin: async () => (await ask('/api/transactions/deleted', bookId)).body.data,
        settlement: (month) => settlement(bookId, month),
      },
    })
  }
}
