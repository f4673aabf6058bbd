import type { IncomingHttpHeaders } from 'node:http'
import type { FastifyRequest } from 'fastify'
import { ACCESS_TOKEN_PREFIX } from '@/ledger/access-tokens'
import { formatLocalDate } from '@/ledger/calendar'
import { dayName } from '@/ledger/date-names'
import { QuickRecordRequest } from '@/protocol/programs'
import { readSurroundings } from '../assistant/reading/draft-records'
import { recordOf } from '../assistant/reading/compose-draft'
import { plainText } from '../assistant/reading/plain-text'
import { readSentence } from '../assistant/reading/read-sentence'
import { defaultBook, listMemberships } from '../books/books'
import type { Membership } from '../requests/membership'
import { requireMembership } from '../books/require-book'
import { assertMay } from '../books/rights'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { findAsker } from '../people/require-login'
import { bookRecords } from '../records/book-records'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { takeTurns } from '../requests/turns'
import { countUse, findTokenOwner } from './access-tokens'

/** Somebody means a record that is there already. It must not be booked a second time. */
const CHANGES_RECORD = /^(?:请|帮我|把)*(?:删|去掉|撤销|撤回|记错)|改[成为]\s*[¥\d]/

/** Books one sentence at once. It never guesses: what is missing it asks for, and nothing is booked. */
export function quickRecordRoute(app: App, { database }: Household) {
  requireSender(app, database)
  takeTurns(app)

  const rules = { once: true, takes: QuickRecordRequest } as const
  serve(app, 'POST /api/v1/quick-record', rules, ({ body, user, headers }) => {
    const { text, book_id } = body
    const book = book_id ? requireMembership(database, user.id, book_id) : ownBook(database, user.id)
    assertMay(book, 'add')

    if (CHANGES_RECORD.test(plainText(text))) {
      throw new Refusal(422, '这里只能记新的一笔。已经入账的，请在「明细」里点开来改或删除。')
    }
    const today = formatLocalDate()
    const { drafts, question } = readSentence(text, readSurroundings({ database, book, today }))
    if (!drafts) throw new Refusal(422, question)
    const [draft, another] = drafts
    if (another) throw new Refusal(422, `听到 ${drafts.length} 笔，极速记账一次只记一笔，请分开发送`)

    countUse(database, user.id, accessTokenIn(headers))
    const [id] = bookRecords(database, book, [recordOf(draft!, 'QUICK_RECORD')])
    const { type, amount, currency, category_name, account_name, notes, trans_date } = draft!
    const told = { type, amount, currency, category_name, account_name, notes, trans_date }
    // Nobody has seen a draft.
    const message = [`已记入「${book.name}」，${dayName(trans_date)}`, ...draft!.ambiguities].join('。')
    return { message, data: { id: id!, book_id: book.id, ...told } }
  })
}

/** The sentence comes from a program with a token, or from the application itself with a login. */
function requireSender(scope: App, database: Database) {
  scope.decorateRequest('user')
  const check = async (request: FastifyRequest) => {
    const token = accessTokenIn(request.headers)
    const user = token ? findTokenOwner(database, token) : findAsker(database, request)
    if (user) request.user = user
    // The application would take a 401 for the end of its login.
    else if (token) throw new Refusal(403, '访问令牌已失效，请在禾禾记账里重新生成')
    else throw new Refusal(401, '登录已失效，请重新登录')
  }
  scope.addHook('onRequest', check)
  // What they send may take minutes to arrive. By then they may be banned.
  scope.addHook('preHandler', check)
}

function accessTokenIn({ authorization = '' }: IncomingHttpHeaders): string | undefined {
  const [, token] = /^Bearer (\S+)$/.exec(authorization) ?? []
  return token?.startsWith(ACCESS_TOKEN_PREFIX) ? token : undefined
}

function ownBook(database: Database, userId: string): Membership {
  const book = defaultBook(listMemberships(database, userId))
  if (!book) throw new Refusal(422, '还没有可以记账的账本')
  return book
}
