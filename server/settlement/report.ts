import { roundDivide } from '@/ledger/cents'
import { percentOf } from '@/ledger/exact-amounts'
import type { SettlementReport } from '@/protocol/settlement'
import { shownAmount } from '../accounting/amounts'
import type { Settlement } from './settlement'

/** A settlement in the words and figures of a screen. */
export function reportOf(settlement: Settlement, currency: string): SettlementReport {
  const { total, participants, shares, transfers } = settlement
  const shown = (minor: bigint) => shownAmount(minor, currency)
  const people = new Map(shares.map(({ member }) => [member.user_id, member]))
  return {
    total_expense: shown(total),
    participant_count: participants.length,
    per_capita: participants.length ? shown(roundDivide(total, 1n, BigInt(participants.length))) : 0,
    is_balanced: !transfers.length,
    members: shares.map(({ member, paid, due, balance }) => ({
      user_id: member.user_id,
      name: member.member_alias,
      emoji: member.avatar_emoji,
      role: member.role,
      is_settlement_participant: member.is_settlement_participant,
      actual_paid: shown(paid),
      paid_percent: percentOf(paid, total),
      target_share: shown(due),
      net_balance: shown(balance),
      status: balance > 0n ? 'CREDITOR' : balance < 0n ? 'DEBTOR' : 'SETTLED',
    })),
    settlement_transfers: transfers.map(({ from, to, amount }) => {
      const payer = people.get(from)!
      const payee = people.get(to)!
      return {
        from_user_id: from,
        from_name: payer.member_alias,
        from_emoji: payer.avatar_emoji,
        to_user_id: to,
        to_name: payee.member_alias,
        to_emoji: payee.avatar_emoji,
        amount: shown(amount),
      }
    }),
  }
}
