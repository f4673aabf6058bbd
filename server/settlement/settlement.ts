import { formatLocalMonth } from '@/ledger/calendar'
import { sumExact } from '@/ledger/exact-amounts'
import { daysOf, sumRecords } from '../accounting/record-sums'
import { listAwaited } from '../books/awaited'
import { listMembers, type Member } from '../books/members'
import type { Database } from '../database/database'
import { evenOut, type Transfer } from './transfers'

/** How a month stands between the people of a book, in minor units. */
export interface Settlement {
  total: bigint
  /** Those who share it. */
  participants: Member[]
  shares: Share[]
  /** What is still owed. */
  transfers: Transfer[]
  /** The first ones come first. */
  repayments: Repayment[]
  /** Whose part may be missing. */
  awaited: Member[]
}

interface Share {
  member: Member
  paid: bigint
  /** What they should have paid. */
  due: bigint
  /** What they get back, or owe when negative. */
  balance: bigint
}

/**
 * What a month has cost is shared by those who take part, and everybody has paid what they recorded. Whoever has left
 * still counts in the months in which they paid something. Once anything was settled for a month, it stays between those
 * who shared it then: whoever comes, goes or is exempted later changes nothing about it.
 */
export function settlementOf(database: Database, bookId: string, month: string): Settlement {
  const payments = readPayments(database, bookId, month)
  const repayments = readRepayments(database, bookId, month)
  const settled = sumUp(repayments)
  const sharers: string[] | undefined = repayments[0] && JSON.parse(repayments[0].sharers)
  const awaited = listAwaited(database, bookId)
  const members = [...listMembers(database, bookId), ...awaited].filter(
    ({ user_id, left_at }) =>
      !left_at || payments.has(user_id) || settled.has(user_id) || sharers?.includes(user_id),
  )
  // In an order that stays, whoever comes and goes: nobody owes a cent again for a month that was settled.
  const participants = members
    .filter((member) => (sharers ? sharers.includes(member.user_id) : member.is_settlement_participant))
    .sort((one, other) => (one.user_id < other.user_id ? -1 : 1))
  const total = sumExact(payments.values())

  const shares = members.map((member): Share => {
    const paid = payments.get(member.user_id) ?? 0n
    // Where nobody takes part, everybody bears what they have paid.
    const due = participants.length ? partOf(total, participants.length, participants.indexOf(member)) : paid
    return { member, paid, due, balance: paid - due + (settled.get(member.user_id) ?? 0n) }
  })
  const balances = shares.map(({ member, balance }) => ({ id: member.user_id, balance }))
  return {
    total,
    participants,
    shares,
    transfers: evenOut(balances),
    repayments,
    awaited: awaited.filter((person) => members.includes(person) || (!sharers && mayShare(person, month))),
  }
}

/**
 * Until a month is settled, somebody may owe a share of it whom nothing in it names. Whoever has not joined again by the next
 * month may have left for good.
 */
const mayShare = ({ left_at }: Member, month: string) => month <= formatLocalMonth(new Date(left_at!))

/** The first ones bear what can't be divided, a smallest unit each, so that the parts add up to the total. */
function partOf(total: bigint, parts: number, index: number): bigint {
  if (index < 0) return 0n
  const rest = total % BigInt(parts)
  return total / BigInt(parts) + (BigInt(index) < rest ? 1n : 0n)
}

/** What each person has recorded as spent in the month. */
function readPayments(database: Database, bookId: string, month: string): Map<string, bigint> {
  const question = { book: bookId, days: daysOf(month), type: 'EXPENSE', by: ['creator_id'] } as const
  const sums = sumRecords(database, question)
  return new Map(sums.map(({ creator_id, amount_minor }) => [creator_id, amount_minor]))
}

/** What one person has given another for the month, as far as the record still stands. */
interface Repayment {
  from_user_id: string
  to_user_id: string
  amount_minor: number
  trans_date: string
  trans_time: string
  /** The ids of all who shared the month when it was settled, as JSON. */
  sharers: string
}

/** The first ones come first. */
export const readRepayments = (database: Database, bookId: string, month: string): Repayment[] =>
  database.all(
    // CROSS: the few settlements first, rather than all records of the book.
    `SELECT from_user_id, to_user_id, amount_minor, trans_date, payload ->> 'trans_time' AS trans_time, sharers
     FROM settlements CROSS JOIN live ON live.book_id = settlements.book_id AND entity_id = transaction_id
     WHERE settlements.book_id = ? AND month = ? AND entity_type = 'transaction' ORDER BY payload ->> 'created_at'`,
    bookId,
    month,
  )

/** What each person has given the others, less what they got. */
function sumUp(repayments: Repayment[]): Map<string, bigint> {
  const settled = new Map<string, bigint>()
  const add = (id: string, amount: bigint) => settled.set(id, (settled.get(id) ?? 0n) + amount)
  for (const { from_user_id, to_user_id, amount_minor } of repayments) {
    add(from_user_id, BigInt(amount_minor))
    add(to_user_id, -BigInt(amount_minor))
  }
  return settled
}
