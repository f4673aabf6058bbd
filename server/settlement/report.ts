import { roundDivide } from '@/ledger/cents'
import { percentOf } from '@/ledger/exact-amounts'
import type { SettlementReport, SettlementTransfer } from '@/protocol/settlement'
import { shownAmount } from '../accounting/amounts'
import type { Settlement } from './settlement'
import type { Transfer } from './transfers'

/** A settlement in the words and figures of a screen. */
export function reportOf(settlement: Settlement, currency: string): SettlementReport {
  const { total, participants, shares, transfers, repayments, awaited } = settlement
  const shown = (minor: bigint) => shownAmount(minor, currency)
  const people = new Map(shares.map(({ member }) => [member.user_id, member]))

  function describe({ from, to, amount }: Transfer): SettlementTransfer {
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
  }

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
      is_settlement_participant: participants.includes(member) ? 1 : 0,
      actual_paid: shown(paid),
      paid_percent: percentOf(paid, total),
      target_share: shown(due),
      net_balance: shown(balance),
      status: balance > 0n ? 'CREDITOR' : balance < 0n ? 'DEBTOR' : 'SETTLED',
    })),
    settlement_transfers: transfers.map(describe),
    paid_transfers: repayments.map(
      ({ from_user_id: from, to_user_id: to, amount_minor, trans_date, trans_time }) => ({
        ...describe({ from, to, amount: BigInt(amount_minor) }),
        trans_date,
        trans_time,
      }),
    ),
    awaited: awaited.map(({ user_id, member_alias: name }) => ({ user_id, name })),
  }
}
