import { Type, type Static } from 'typebox'
import { Amount, Flag, Id, nullable } from './fields'

// Pictures that were uploaded as attachments are read by the server: receipts, and the lists of payment apps. What it reads
// waits as a draft, like that of a text.

export type PicturesRequest = Static<typeof PicturesRequest>
export const PicturesRequest = Type.Object({
  book_id: Type.String({ otherwise: '请先创建一个账本' }),
  attachment_ids: Type.Array(Id, { minItems: 1, maxItems: 10, otherwise: '请选择 1–10 张图片' }),
  timezone: Type.Optional(Type.String()),
})

export interface ReceiptJob {
  job_id: string
  receipt_id: string
}

export interface ImportJob {
  job_id: string
  batch_id: string
}

/** A receipt as it was read. Amounts are decimal text, and nothing where they could not be read. */
export interface ReceiptDraft {
  receipt_id: string
  version: number
  merchant_name: string
  /** The printed day, with the time where it is known: `2027-01-01 12:30`. */
  occurred_at_local: string | null
  amounts: { paid_total: string | null }
  items: ReceiptItem[]
}

export interface ReceiptItem {
  receipt_item_id: string
  raw_name: string
  final_amount: string | null
  category_id: string | null
  included: boolean
}

/** An item as the page shows it. An amount that is left out is empty. */
export type ReceiptItemChange = Static<typeof ReceiptItemChange>
export const ReceiptItemChange = Type.Object({
  receipt_item_id: Id,
  raw_name: Type.Optional(Type.String({ maxLength: 255, otherwise: '商品名称最多 255 字' })),
  final_amount: Type.Optional(nullable(Amount)),
  category_id: Type.Optional(nullable(Type.String())),
  included: Type.Optional(Flag),
})

const ReceiptItemChanges = Type.Array(ReceiptItemChange, { maxItems: 500 })

/** The receipt as the page shows it. What is left out is empty. */
export type ReceiptPatch = Static<typeof ReceiptPatch>
export const ReceiptPatch = Type.Object({
  version: Type.Integer(),
  merchant_name: Type.Optional(Type.String({ maxLength: 255, otherwise: '商户名称最多 255 字' })),
  paid_total: Type.Optional(nullable(Amount)),
  item_updates: ReceiptItemChanges,
})

export type ReceiptCommit = Static<typeof ReceiptCommit>
export const ReceiptCommit = Type.Object({
  version: Type.Integer(),
  /** One record for all of it, or one for each item that is included. */
  mode: Type.Enum(['SUMMARY', 'SPLIT_DETAILS']),
  account_id: Type.Optional(nullable(Type.String())),
  category_id: Type.Optional(nullable(Type.String())),
  tag: Type.Optional(Type.String()),
  items: ReceiptItemChanges,
  confirmed_paid_total: Type.Optional(nullable(Amount)),
})

/**
 * `CONFIRMED` was booked from a screenshot before, `SUSPECTED` is like another record of that day, and what is `REJECTED`
 * can not be booked.
 */
export type ImportState = 'NEW' | 'DUPLICATE_SUSPECTED' | 'DUPLICATE_CONFIRMED' | 'REJECTED'

export interface ImportCandidate {
  id: string
  state: ImportState
  merchant: string
  occurred_at_local: string | null
  kind: 'EXPENSE' | 'INCOME' | null
  /** Decimal text. */
  amount: string | null
}

/** The payments in a household's screenshots. */
export interface ImportBatch {
  id: string
  version: number
  candidates: ImportCandidate[]
}

export type ImportCommit = Static<typeof ImportCommit>
export const ImportCommit = Type.Object({
  version: Type.Integer(),
  items: Type.Array(Type.Object({ candidate_id: Id, included: Type.Optional(Flag) }), {
    minItems: 1,
    maxItems: 1000,
    otherwise: '请至少勾选一笔',
  }),
  default_account_id: Type.Optional(nullable(Type.String())),
})
