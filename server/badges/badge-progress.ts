import { summarizeAssets } from '@/ledger/assets/asset-summary'
import type { BadgeProgress } from '@/ledger/badges/badge-progress'
import { budgetAmounts } from '@/ledger/budgets/amounts'
import { formatLocalDate, formatLocalMonth } from '@/ledger/calendar'
import { addDays, dayIn, monthAfter, monthText } from '@/ledger/dates'
import { sumExact } from '@/ledger/exact-amounts'
import { listAccounts } from '../accounting/accounts'
import type { Membership } from '../requests/membership'
import { readBudgetConfig } from '../budgets/budget'
import { spendingOf } from '../budgets/summary'
import type { Database } from '../database/database'
import { isMidAutumn, isPublicHoliday, isSpringFestival } from './festivals'

/** Nobody asks for a longer run of months within the budget. */
const MONTHS_WITHIN_BUDGET = 3

/**
 * How far someone has come with the badges that a device can't judge by its records. `days` are those with records, in
 * their order.
 */
export function readBadgeProgress(
  database: Database,
  userId: string,
  book: Membership,
  days: string[],
): Record<string, BadgeProgress> {
  const newestFirst = [...days].reverse()
  const hasDay = (isWanted: (day: string) => boolean) => known(Number(newestFirst.some(isWanted)))
  return {
    asset_accounts: known(countAddedAccounts(database, book.id)),
    asset_balance: known(countBalanceCorrections(database, book.id)),
    asset_debt: unknown('账本里看不出借款是否已经结清，暂无法核验'),
    asset_budget: known(countMonthsWithinBudget(database, book)),
    asset_save: unknown('还不能设置储蓄目标，暂无法核验'),
    asset_milestone:
      book.currency === 'CNY'
        ? known(Math.floor(summarizeAssets(listAccounts(database, book), book.currency).net_asset))
        : unknown('当前账本不以人民币记账，暂无法核验'),
    asset_review: unknown('月度复盘还没有留下记录，暂无法核验'),
    easter_holiday: hasDay(isPublicHoliday),
    easter_monthend: known(Number(hasLateMonthEnd(database, book.id, days))),
    event_spring: hasDay(isSpringFestival),
    event_moon: hasDay(isMidAutumn),
    event_anniv: known(Number(isYearOld(database, userId))),
    special_pioneer: unknown('首批体验用户没有名单，暂无法核验'),
  }
}

const known = (current: number): BadgeProgress => ({ current, known: true, evidence: '云端按当前账本核算' })
const unknown = (evidence: string): BadgeProgress => ({ current: 0, known: false, evidence })

/** Not those with which every book begins: they came without a request. */
function countAddedAccounts(database: Database, bookId: string): number {
  const query = `SELECT count(*) AS count FROM live
    WHERE book_id = ? AND entity_type = 'account' AND EXISTS (
      SELECT 1 FROM changes AS added WHERE added.book_id = live.book_id AND added.entity_type = 'account'
        AND added.entity_id = live.entity_id AND added.action = 'CREATE' AND added.client_mutation_id IS NOT NULL)`
  return database.get<{ count: number }>(query, bookId)!.count
}

/** Also those that were struck from the list later: the balance stays corrected. */
function countBalanceCorrections(database: Database, bookId: string): number {
  const query = `SELECT count(*) AS count FROM changes
    WHERE book_id = ? AND entity_type = 'account_adjust' AND action = 'CREATE'`
  return database.get<{ count: number }>(query, bookId)!.count
}

/** The longest run of finished months that had a budget and kept to it. */
function countMonthsWithinBudget(database: Database, book: Membership): number {
  const thisMonth = formatLocalMonth()
  const budgets = readBudgetConfig(database, book)
    .budgets.filter(({ period_type, category_id }) => period_type === 'MONTH' && category_id === null)
    .map((budget) => ({ ...budget, prefix: monthText(budget.year, budget.month!) }))
    .filter(
      ({ prefix, amount_minor, adjusted_minor }) => prefix < thisMonth && amount_minor + adjusted_minor > 0,
    )
    .sort((a, b) => (a.prefix < b.prefix ? 1 : -1))

  const spentBetween = spendingOf(database, book.id)
  let [longest, run, earlier] = [0, 0, '']
  for (const budget of budgets) {
    if (longest === MONTHS_WITHIN_BUDGET) break
    const spent = sumExact(spentBetween(`${budget.prefix}-01`, dayIn(budget.prefix, 31)).values())
    const isKept = !budgetAmounts(budget, spent, book.currency).is_overspent
    run = isKept ? (budget.prefix === earlier ? run : 0) + 1 : 0
    longest = Math.max(longest, run)
    earlier = monthAfter(budget.prefix, -1)
  }
  return longest
}

function hasLateMonthEnd(database: Database, bookId: string, days: string[]): boolean {
  const lastDays = days.filter((day) => addDays(day, 1).endsWith('-01'))
  // CROSS: the few days first, rather than all records of the book.
  const query = `SELECT 1 FROM json_each(?) CROSS JOIN live ON trans_date = value
    WHERE book_id = ? AND entity_type = 'transaction' AND trans_hour = '23' AND is_initial IS NOT 1 LIMIT 1`
  return Boolean(database.get(query, JSON.stringify(lastDays), bookId))
}

function isYearOld(database: Database, userId: string): boolean {
  const { created_at } = database.get<{ created_at: string }>(
    'SELECT created_at FROM users WHERE id = ?',
    userId,
  )!
  const [year, ...rest] = formatLocalDate(created_at).split('-')
  return formatLocalDate() >= [Number(year) + 1, ...rest].join('-')
}
