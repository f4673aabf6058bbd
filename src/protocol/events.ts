import { Type, type Static, type TSchema } from 'typebox'
import type { OutboxAction, OutboxEntity } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { Amount, Flag, Id, nullable } from './fields'

// The server judges each event by itself, so these describe one event and what it carries, never a whole push.

/** Whatever a device sent under an id of its own. */
export type SentEvent = Static<typeof SentEvent>
export const SentEvent = Type.Object({ sync_id: Id })

const ACTIONS = ['CREATE', 'UPDATE', 'DELETE'] as const satisfies OutboxAction[]
const ENTITIES = ['transaction', 'category', 'account', 'account_adjust'] as const satisfies OutboxEntity[]
const LATEST_TIME = 8.64e15

/** It says what it changes, in which book and since when. What it carries is still unread. */
export type AddressedEvent = Static<typeof AddressedEvent>
export const AddressedEvent = Type.Object({
  sync_id: Id,
  action: Type.Enum(ACTIONS),
  entity_type: Type.Enum(ENTITIES),
  payload: Type.Intersect([Type.Object({ book_id: Id }), Type.Record(Type.String(), Type.Unknown())]),
  client_timestamp: Type.Integer({ minimum: -LATEST_TIME, maximum: LATEST_TIME }),
})

const Words = Type.Optional(nullable(Type.String()))
const Count = Type.Optional(Type.Number())

/** Which debt a record says to be paid. */
export const SettledDebt = Type.Object({
  month: Type.String(),
  from_user_id: Type.String(),
  to_user_id: Type.String(),
  sharers: Type.Array(Type.String()),
})

/** A record that every device can read. Whether it makes sense is for the ledger's rules to say. */
export const RecordRow = Type.Object({
  id: Id,
  book_id: Id,
  type: Type.String(),
  business_kind: Words,
  currency: Type.Optional(Type.String()),
  amount: Amount,
  amount_minor: Count,
  trans_date: Type.String(),
  trans_time: Words,
  account_id: Words,
  account_name: Words,
  category_id: Words,
  category_name: Words,
  category_icon: Words,
  notes: Words,
  raw_notes: Words,
  tag: Words,
  tags: Type.Optional(nullable(Type.Array(Type.String()))),
  images: Words,
  source_type: Words,
  source_ref: Words,
  batch_id: Words,
  receipt_item_id: Words,
  version: Count,
  is_deleted: Type.Optional(nullable(Type.Union([Type.Literal(0), Type.Literal(false)]))),
  is_initial: Type.Optional(nullable(Flag)),
  created_at: Words,
  sync_status: Words,
  creator_id: Words,
  creator_name: Words,
  creator_emoji: Words,
  settlement: Type.Optional(nullable(SettledDebt)),
} satisfies Record<keyof TransactionRow, TSchema>)

const Fields = Type.Optional(Type.Record(Type.String(), Type.Union([Type.String(), Type.Number()])))

/** The place of a category or account, and the one where the person saw it. */
export type EntryOrder = Static<typeof EntryOrder>
const EntryOrder = Type.Object({ id: Id, sort_order: Type.Integer(), base_sort_order: Type.Integer() })

/** A change of one category or account, or of the order of several. */
export const EntryChange = Type.Object({
  id: Id,
  data: Fields,
  /** The values that the person saw. */
  base: Fields,
  orders: Type.Optional(Type.Array(EntryOrder, { minItems: 1, maxItems: 500 })),
})

const Minor = Type.Integer({ minimum: Number.MIN_SAFE_INTEGER, maximum: Number.MAX_SAFE_INTEGER })

/** Sets an account to the balance that the person counted. */
export const BalanceAdjustment = Type.Object({
  adjustment_schema: Type.Literal(1),
  account_id: Id,
  currency: Type.String(),
  new_balance_minor: Minor,
  /** The balance and the opening balance under it that the person saw. */
  expected_balance_minor: Minor,
  expected_initial_minor: Minor,
  result_initial_minor: Minor,
  remark: Type.String({ maxLength: 255 }),
})
