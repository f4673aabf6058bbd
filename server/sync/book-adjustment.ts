import { formatMinorUnits } from '@/ledger/money'
import { BalanceAdjustment } from '@/protocol/events'
import { COUNTABLE, sumRecords } from '../accounting/record-sums'
import { balancesOf } from '../accounting/rules'
import { isLike } from '../requests/descriptions'
import { Rejection, type Booking } from './booking'

const isAdjustment = isLike(BalanceAdjustment)

/**
 * Sets an account to the balance that the person counted, by changing its opening balance. A balance that has moved since
 * is refused for good: what was counted no longer says anything about it.
 */
export function bookAdjustment({ event, book, journal, database }: Booking) {
  const adjustment = event.payload
  if (event.action !== 'CREATE' || !isAdjustment(adjustment)) throw new Rejection('INVALID', '调账内容无效')
  const { account_id, currency, new_balance_minor, expected_balance_minor } = adjustment
  const { expected_initial_minor, result_initial_minor, remark } = adjustment

  const account = journal.findLive('account', account_id)
  if (!account || currency !== book.currency) throw new Rejection('NOT_FOUND', '调账账户或币种无效')
  const records = sumRecords(database, { book: book.id, by: COUNTABLE })
  const balance = balancesOf([account], records).get(account_id)
  const isAsSeen =
    balance === BigInt(expected_balance_minor) &&
    (account.initial_balance_minor ?? 0) === expected_initial_minor
  if (!isAsSeen) throw new Rejection('CHANGED', '账户余额已变化，请重新核对后调整')

  const difference = new_balance_minor - expected_balance_minor
  if (expected_initial_minor + difference !== result_initial_minor || !Number.isSafeInteger(difference)) {
    throw new Rejection('INVALID', '调账金额计算无效或超出安全范围')
  }
  journal.write('account', 'UPDATE', {
    ...account,
    initial_balance: formatMinorUnits(result_initial_minor, currency),
    initial_balance_minor: result_initial_minor,
  })
  journal.write('account_adjust', 'CREATE', {
    id: event.sync_id,
    book_id: book.id,
    account_id,
    currency,
    previous_balance: formatMinorUnits(expected_balance_minor, currency),
    previous_balance_minor: expected_balance_minor,
    new_balance: formatMinorUnits(new_balance_minor, currency),
    new_balance_minor,
    diff_amount: formatMinorUnits(difference, currency),
    diff_amount_minor: difference,
    remark,
    created_at: new Date(event.client_timestamp).toISOString(),
  })
}
