import { Type, type Static } from 'typebox'

export type NewAccessToken = Static<typeof NewAccessToken>
export const NewAccessToken = Type.Object({ name: Type.String({ pattern: '\\S', maxLength: 64 }) })

/** The access token of a person, as far as it can still be told. */
export interface PatStatus {
  has_token: boolean
  token_prefix: string | null
  used_today: number
  daily_quota: number
}

/** One sentence from another program. Without a book it is for the person's own. */
export type QuickRecordRequest = Static<typeof QuickRecordRequest>
export const QuickRecordRequest = Type.Object({
  text: Type.String({ pattern: '\\S', maxLength: 1000, otherwise: '请用一句话说清要记的账' }),
  book_id: Type.Optional(Type.String()),
})

/** What was booked. */
export interface QuickRecordAnswer {
  message: string
  data: {
    id: string
    book_id: string
    type: string
    amount: number
    currency: string
    category_name?: string
    account_name?: string
    notes?: string
    trans_date: string
  }
}
