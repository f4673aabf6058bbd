import { Type, type Static } from 'typebox'
import { CURRENCY_EXPONENTS } from '@/ledger/money'

export type NewBook = Static<typeof NewBook>
export const NewBook = Type.Object({
  name: Type.String({ pattern: '\\S', maxLength: 64, otherwise: '账本名称需为 1–64 个字符' }),
  currency: Type.Optional(
    Type.Enum(Object.keys(CURRENCY_EXPONENTS), { otherwise: '不支持的币种，请核对账本币种' }),
  ),
})

/** Names a book where a request does not have to be about one. */
export const InBook = Type.Object({ book_id: Type.String({ otherwise: '请先选择账本' }) })
