/*
 * Describes the request for a new book: a name and, if given, a currency that CURRENCY_EXPONENTS
 * lists.
 */
import { Type, type Static } from 'typebox'
import { CURRENCY_EXPONENTS } from '@/ledger/money'

export type NewBook = Static<typeof NewBook>
export const NewBook = Type.Object({
  name: Type.String({ pattern: '\\S', maxLength: 64, otherwise: '账本名称需为 1–64 个字符' }),
  currency: Type.Optional(
    Type.Enum(Object.keys(CURRENCY_EXPONENTS), { otherwise: '不支持的币种，请核对账本币种' }),
  ),
})
