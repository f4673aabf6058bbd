import type { FastifyInstance } from 'fastify'
import { CURRENCY_EXPONENTS } from '@/ledger/money'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { describeBook, findMembership, listMemberships } from './books'
import { createBook } from './new-book'

const LONGEST_NAME = 64

export function bookRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/books', ({ user }) =>
    listMemberships(database, user.id).map((book) => describeBook(database, book)),
  )

  app.post('/api/books', ({ body, user }) => {
    const name = textField(body, 'name').trim()
    const currency = textField(body, 'currency') || 'CNY'
    if (!name || [...name].length > LONGEST_NAME) throw new Refusal(422, '账本名称需为 1–64 个字符')
    if (!Object.hasOwn(CURRENCY_EXPONENTS, currency)) throw new Refusal(422, '不支持的币种，请核对账本币种')

    const id = database.transaction(() => createBook(database, user.id, { name, currency }))
    return describeBook(database, findMembership(database, user.id, id)!)
  })
}
