import { Type, type Static } from 'typebox'
import { Amount, Month } from './fields'

export type SettlementQuestion = Static<typeof SettlementQuestion>
export const SettlementQuestion = Type.Object({ month: Type.Optional(Month) })

/** How a month stands between the people of a book. Amounts are in the main unit of its currency. */
export interface SettlementReport {
  total_expense: number
  participant_count: number
  /** What each participant bears, to the nearest smallest unit. The exact shares stand beside the members. */
  per_capita: number
  is_balanced: boolean
  members: SettlementMember[]
  settlement_transfers: SettlementTransfer[]
  /** What has been paid of it, the first payment first. With that one the month stays between those who shared it. */
  paid_transfers: PaidTransfer[]
  /** Whose part may be missing: they joined after the backup that the server came back from, and have not joined again. */
  awaited?: Pick<SettlementMember, 'user_id' | 'name'>[]
}

export interface SettlementMember {
  user_id: string
  name: string
  emoji: string
  role: string
  /** Whether they share this month. */
  is_settlement_participant: 0 | 1
  actual_paid: number
  /** Of everything, from 0 to 100. */
  paid_percent: number
  target_share: number
  /** Positive for those who get something back. */
  net_balance: number
  status: 'CREDITOR' | 'DEBTOR' | 'SETTLED'
}

export interface SettlementTransfer {
  from_user_id: string
  from_name: string
  from_emoji: string
  to_user_id: string
  to_name: string
  to_emoji: string
  amount: number
}

export interface PaidTransfer extends SettlementTransfer {
  trans_date: string
  trans_time: string
}

/** Notes that a transfer of the report has been paid. The accounts may stay open. */
export type SettleRequest = Static<typeof SettleRequest>
export const SettleRequest = Type.Object({
  month: Month,
  from_user_id: Type.String(),
  to_user_id: Type.String(),
  amount: Amount,
  notes: Type.String({ maxLength: 500, otherwise: '备注最多 500 个字' }),
  from_account_id: Type.Optional(Type.String()),
  to_account_id: Type.Optional(Type.String()),
})
