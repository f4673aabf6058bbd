import { Type, type Static } from 'typebox'
import { Id, nullable } from './fields'

// Charges that return: subscriptions, broadband, memberships. Their amounts are in the main unit of the book's currency.

export type BillCadence = Static<typeof BillCadence>
const BillCadence = Type.Enum(
  ['DAILY', 'WEEKLY', 'BIWEEKLY', 'MONTHLY', 'QUARTERLY', 'SEMIANNUAL', 'YEARLY'],
  { otherwise: '请选择扣费周期' },
)

export interface RecurringBill {
  id: string
  /** Rises with every change. */
  version: number
  merchant_name: string
  /** What it usually costs. */
  amount_median: number
  amount_min?: number
  cadence: BillCadence
  /** The days on which the next charge is expected. */
  next_window: BillWindow | null
  /** `CONFIRMED` by a person. A `CANCELLED` one is never proposed again. */
  state: 'ACTIVE' | 'CONFIRMED' | 'PAUSED' | 'CANCELLED'
  /** Found among the records, rather than entered by hand. */
  created_by_ai: boolean
}

export interface BillWindow {
  /** `YYYY-MM-DD`, both. */
  start: string
  end: string
}

export interface RecurringBills {
  items: RecurringBill[]
  total: number
}

/** How often someone may still have bills looked for this month. */
export interface RecurringBillQuota {
  monthly_limit: number
  used_this_month: number
  remaining: number
}

const Details = {
  merchant_name: Type.String({ pattern: '\\S', maxLength: 100, otherwise: '请输入商户或周期项目名称' }),
  amount: Type.Number({ exclusiveMinimum: 0, otherwise: '请输入有效的金额' }),
  cadence: BillCadence,
  /** Left out, the window stays as it was. */
  next_window: Type.Optional(nullable(Type.Object({ start: Type.String(), end: Type.String() }))),
}

export type RecurringBillRequest = Static<typeof RecurringBillRequest>
export const RecurringBillRequest = Type.Object({ book_id: Id, ...Details })

/** Either what becomes of a bill, with the version that the person saw, or other details of it. */
export type RecurringBillPatch = Static<typeof RecurringBillPatch>
export const RecurringBillPatch = Type.Partial(
  Type.Object({ action: Type.Enum(['pause', 'resume', 'cancel']), version: Type.Integer(), ...Details }),
)

/** Answers every change with the bill as it stands then. */
export interface RecurringBillChanged {
  data: RecurringBill
}

/** Asks for bills to be looked for among the records. */
export type BillDetectionRequest = Static<typeof BillDetectionRequest>
export const BillDetectionRequest = Type.Object({ book_id: Id })

/** All bills of the book, those found now included. */
export interface BillDetection {
  items: RecurringBill[]
  quota: RecurringBillQuota
}
