import { randomUUID } from 'node:crypto'
import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import type { AccountRow, BusinessKind, TransactionRow } from '@/ledger/types'
import type { SettleRequest } from '@/protocol/settlement'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { withRawNotes } from '../sync/record-rules'
import { settlementOf } from './settlement'

/**
 * Records that a debt of a month has been paid. It must still be open: whoever got no answer presses again, and the family
 * may press on two phones.
 */
export function settle(database: Database, book: Membership, request: SettleRequest) {
  const { month, from_user_id, to_user_id, notes } = request
  const amount_minor = toMinorUnits(request.amount, book.currency)
  const { participants, transfers } = settlementOf(database, book.id, month)
  const isOpen = transfers.some(
    ({ from, to, amount }) => from === from_user_id && to === to_user_id && amount === BigInt(amount_minor),
  )
  if (!isOpen) throw new Refusal(409, '这笔差额已经结清或有了变化，请以最新的对账为准')

  const journal = openJournal(database, book)
  const from = findAccount(request.from_account_id)
  const to = findAccount(request.to_account_id)
  if (from && from.id === to?.id) throw new Refusal(422, '付款和收款请选择两个不同的账户')

  const record = {
    book_id: book.id,
    type: 'TRANSFER' as const,
    currency: book.currency,
    amount: formatMinorUnits(amount_minor, book.currency),
    amount_minor,
    trans_date: formatLocalDate(),
    trans_time: formatChinaTime(),
    category_id: null,
    notes,
    batch_id: from && to ? randomUUID() : null,
    version: 1,
    created_at: new Date().toISOString(),
  }
  const sharers = participants.map(({ user_id }) => user_id)
  const settlement = { month, from_user_id, to_user_id, sharers }
  for (const [index, [business_kind, account]] of legsOf(from, to).entries()) {
    const place = { account_id: account?.id ?? null, account_name: account?.name ?? null }
    const row: TransactionRow = withRawNotes({ id: randomUUID(), ...record, business_kind, ...place })
    if (index === 0) row.settlement = settlement
    journal.write('transaction', 'CREATE', row)
    noteSettlement(database, row)
  }

  function findAccount(id?: string): AccountRow | undefined {
    const account = id ? journal.findLive('account', id) : undefined
    if (id && !account) throw new Refusal(422, '所选账户已不存在，请重新选择')
    return account
  }
}

/**
 * Notes which debt a record has settled, if any. The record carries it along, so that it can be noted again from what a
 * device holds. The book has to know all whom it names, or the month would never even out.
 */
export function noteSettlement(database: Database, { id, book_id, settlement }: TransactionRow) {
  if (!settlement) return
  const { month, from_user_id, to_user_id, sharers } = settlement
  database.run(
    `INSERT OR IGNORE INTO settlements (book_id, transaction_id, month, from_user_id, to_user_id, sharers)
     VALUES (@book_id, @id, @month, @from_user_id, @to_user_id, @sharers)`,
    { book_id, id, month, from_user_id, to_user_id, sharers: JSON.stringify(sharers) },
  )
}

/** Only accounts of the book take part; without any the record says nothing but that the debt is paid. */
function legsOf(from?: AccountRow, to?: AccountRow): [BusinessKind, AccountRow?][] {
  if (!from && !to) return [['SETTLEMENT']]
  return [
    ...(from ? [['SETTLEMENT_OUT', from] satisfies [BusinessKind, AccountRow]] : []),
    ...(to ? [['SETTLEMENT_IN', to] satisfies [BusinessKind, AccountRow]] : []),
  ]
}
