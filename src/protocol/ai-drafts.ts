import { Type, type Static } from 'typebox'
import { Amount, Flag, Id, nullable } from './fields'

// What the server has understood of a text or of pictures waits as a draft until its owner has looked through it and books
// it. Whatever takes a while is a job.

export type AiJobState = 'QUEUED' | 'RUNNING' | 'SUCCEEDED' | 'FAILED' | 'CANCELLED' | 'SUPERSEDED'

export interface AiJob {
  job_id: string
  state: AiJobState
  /** Why it failed, or what is missing from the result, in a sentence for the person. */
  error_code?: string | null
  /** What came of it, where that is asked for by an id of its own. */
  receipt_id?: string
  batch_id?: string
}

export type TextDraftRequest = Static<typeof TextDraftRequest>
export const TextDraftRequest = Type.Object({
  book_id: Type.String({ otherwise: '请先创建一个账本' }),
  text: Type.String({ pattern: '\\S', maxLength: 1000, otherwise: '请用 1–1000 字描述要记的账' }),
  /** `rules` asks no model, and `cloud` nothing else. */
  execution_mode: Type.Optional(Type.Enum(['auto', 'cloud', 'rules'])),
  /** The answer of the chat that has drafted these records. They are not read anew: `昨天` may be another day by now. */
  answer_id: Type.Optional(Id),
})

/** A record that was understood, as the person may have changed it. What is left out stays as it was. */
export type TextDraftChange = Static<typeof TextDraftChange>
export const TextDraftChange = Type.Object({
  candidate_id: Id,
  type: Type.Optional(Type.Enum(['EXPENSE', 'INCOME'])),
  amount: Type.Optional(Amount),
  occurred_at_local: Type.Optional(Type.String()),
  category_id: Type.Optional(nullable(Type.String())),
  account_id: Type.Optional(nullable(Type.String())),
  notes: Type.Optional(Type.String({ maxLength: 500, otherwise: '备注最多 500 字' })),
  merchant: Type.Optional(Type.String({ maxLength: 255 })),
  included: Type.Optional(Flag),
})

const TextDraftChanges = Type.Array(TextDraftChange, { maxItems: 50 })

export type TextDraftPatch = Static<typeof TextDraftPatch>
export const TextDraftPatch = Type.Object({ version: Type.Integer(), items: TextDraftChanges })

export type TextDraftCommit = Static<typeof TextDraftCommit>
export const TextDraftCommit = Type.Object({
  version: Type.Integer(),
  items: TextDraftChanges,
  /** For items without an account. */
  default_account_id: Type.Optional(Type.String()),
})

export interface TextDraftItem {
  candidate_id: string
  type: 'EXPENSE' | 'INCOME'
  /** Decimal text. */
  amount: string
  /** The day, with the time where it is known: `2027-01-01 12:30`. */
  occurred_at_local: string
  category_id: string | null
  account_id: string | null
  notes: string
  merchant?: string
  tags?: string[]
  included: boolean
  /** What the person should look at, each in a short sentence. */
  ambiguities: string[]
}

export interface AiTextDraft {
  draft_group_id: string
  version: number
  /** Where a model is at work. */
  job_id?: string
  state: AiJobState
  result?: { source: 'CLOUD_AI' | 'RULE_FALLBACK'; items: TextDraftItem[] }
}

export interface DraftCommitted {
  message: string
  transaction_ids: string[]
}
