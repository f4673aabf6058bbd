/*
 * Reports on one month with a sentence, any extra lines wished for, and a `FINANCIAL_REPORT` card
 * that holds advice and follow-up questions. `reportMonth` fills the card from a single summary
 * and ends early when the month is empty. For a comparison it reads a second summary, of the same
 * month a year earlier, and lays the differences over the card already built. `isEmpty` and
 * `rateOf` also serve the other reports, while `latestMonth` queries the database itself.
 */
import { financialHealthScore } from '@/ledger/budgets/forecast'
import { roundDivide } from '@/ledger/cents'
import { fullMonthName } from '@/ledger/date-names'
import { monthAfter, monthOf } from '@/ledger/dates'
import { percentOf } from '@/ledger/exact-amounts'
import type { FinancialReport, PaymentMethod } from '@/protocol/assistant'
import { shownAmount, tellAmount } from '../../accounting/amounts'
import type { Answer } from './answer'
import type { Asked } from './asked'
import { suggestSavings } from './advise'
import { DETAILS, labelOf, type Detail } from './details'
import { monthPeriod } from '../../accounting/period'
import { sumUp, type Sum, type Summary } from '../../accounting/summary'

interface Wishes {
  /** Beside the same month a year ago. */
  besideLastYear?: boolean
  /** With suggestions how to spend less. */
  suggests?: boolean
  /**
   * Lines from `DETAILS`, told of the expenses, or of the income in a month without expenses.
   */
  details?: Detail[]
}

/** Reports on a month. */
export async function reportMonth(
  asked: Asked,
  month: string,
  { besideLastYear = false, suggests = false, details = [] }: Wishes = {},
): Promise<Answer> {
  const { database, book } = asked
  const summary = await sumUp(database, book, monthPeriod(month))
  if (isEmpty(summary)) return { content: `${fullMonthName(month)}没有收支记录。${tellLatest(asked)}` }

  const { currency } = book
  const [expense, income] = [summary.EXPENSE.amount, summary.INCOME.amount]
  // Score and savings rate need an income. With 0n the spread adds neither key, and `rateOf` isn't
  // made to divide by zero.
  const card: FinancialReport = {
    currency,
    month,
    total_expense: shownAmount(expense, currency),
    total_income: shownAmount(income, currency),
    tx_count: summary.EXPENSE.count + summary.INCOME.count,
    top_category: summary.EXPENSE.categories[0]?.name,
    ...(income && {
      health_score: financialHealthScore(income, expense),
      savings_rate: rateOf(income - expense, income),
    }),
    payment_methods: summary.EXPENSE.accounts.map(({ name, amount }) => ({
      name,
      amount: shownAmount(amount, currency),
    })),
    advice: advise(summary, currency),
    follow_ups: leadOn(month, summary, besideLastYear),
  }
  // Some details divide by the count, so the side must have records. The month isn't empty here,
  // so income has some whenever expenses have none.
  const main = summary.EXPENSE.count ? summary.EXPENSE : summary.INCOME
  // `whole` is the very object passed as the side, which makes `SHARE` list categories instead of
  // a share of 100%.
  const content = [
    `${fullMonthName(month)}支出 **${tellAmount(expense, currency)}**，收入 **${tellAmount(income, currency)}**，结余 **${tellAmount(income - expense, currency)}**。`,
    ...details.flatMap((detail) =>
      DETAILS[detail](main, { days: monthPeriod(month), currency, whole: main }),
    ),
    ...(suggests ? suggestSavings(summary, currency).map((line) => `- ${line}`) : []),
  ].join('\n')
  if (!besideLastYear) return { content, card_type: 'FINANCIAL_REPORT', card_data: card }

  const lastYear = monthAfter(month, -12)
  const former = await sumUp(database, book, monthPeriod(lastYear))
  // The card goes out without `mode` and differences here, as there is nothing to compare with.
  if (isEmpty(former)) {
    const missing = `${fullMonthName(lastYear)}没有收支记录，所以没有同比。`
    return { content: `${content}\n${missing}`, card_type: 'FINANCIAL_REPORT', card_data: card }
  }
  const isUnfinished = month === monthOf(asked.today)
  // Keys after `...card` win, so the payment methods with differences replace the plain ones.
  return {
    content: isUnfinished ? `${content}\n这个月还没结束，去年同月是整月的数字。` : content,
    card_type: 'FINANCIAL_REPORT',
    card_data: {
      ...card,
      mode: 'COMPARISON',
      ...changeOf('expense', expense, former.EXPENSE.amount, currency),
      ...changeOf('income', income, former.INCOME.amount, currency),
      payment_methods: comparePayments(summary.EXPENSE.accounts, former.EXPENSE.accounts, currency),
    },
  }
}

/**
 * Goes by counts, not amounts, so a month whose records add up to zero isn't empty.
 */
export const isEmpty = ({ EXPENSE, INCOME }: Summary) => !EXPENSE.count && !INCOME.count

/** Where there is something to see instead. */
function tellLatest({ database, book }: Asked): string {
  // No last day is given, so the month named may also lie after the one asked about.
  const latest = latestMonth({ database, book })
  return latest ? `最近有记录的是${fullMonthName(latest)}。` : '记下第一笔以后，再来问我吧。'
}

/** The last month with an expense or an income, as far as they stand before the end of `last`. */
export function latestMonth(
  { database, book }: Pick<Asked, 'database' | 'book'>,
  last = '9999-12-31',
): string | undefined {
  // ISO days sort as text, so the first row in descending order is the latest. `coalesce` matters:
  // for a null `is_initial`, `NOT` alone would yield null and the row would drop out.
  const row = database.get<{ trans_date: string }>(
    `SELECT trans_date FROM live
     WHERE book_id = ? AND entity_type = 'transaction' AND type IN ('EXPENSE', 'INCOME') AND NOT coalesce(is_initial, 0)
       AND trans_date <= ?
     ORDER BY trans_date DESC LIMIT 1`,
    book.id,
    last,
  )
  return row && monthOf(row.trans_date)
}

function advise({ EXPENSE, INCOME }: Summary, currency: string): string {
  const [top] = EXPENSE.categories
  // `reportMonth` has already turned empty months away, so without an expense category there is
  // only income.
  if (!top) return '这个月只有收入，还没有支出。'
  const share = `「${top.name}」花得最多，占支出的 ${Math.round(percentOf(top.amount, EXPENSE.amount))}%`
  const missing = EXPENSE.amount - INCOME.amount
  // Without any income the shortfall would merely repeat the whole expense, so the share and the
  // largest record are told instead.
  if (INCOME.amount && missing > 0n) {
    return `支出比收入多 ${tellAmount(missing, currency)}。${share}，可以先从这里看起。`
  }
  const [largest] = EXPENSE.largest
  const amount = tellAmount(BigInt(largest!.amount_minor!), currency)
  return `${share}；最大的一笔是「${labelOf(largest!)}」${amount}。`
}

function leadOn(month: string, { EXPENSE }: Summary, besideLastYear: boolean): string[] {
  // The first category with at least three records, which need not be the one that cost most.
  const top = EXPENSE.categories.find(({ count }) => count > 2)
  // One to three questions. The last is always there and offers the comparison not yet made: the
  // month before if last year was shown, otherwise last year.
  return [
    ...(top ? [`${month}「${top.name}」花在哪几天？`] : []),
    ...(EXPENSE.count > 1 ? [`${month} 最大的几笔支出`] : []),
    besideLastYear ? `${month} 和 ${monthAfter(month, -1)} 对比` : `${month} 和去年同月对比`,
  ]
}

/** A change from nothing has no percentage. */
function changeOf(name: 'expense' | 'income', now: bigint, former: bigint, currency: string) {
  // The name builds the keys, such as `expense_diff` and `expense_diff_pct`. A fall from 400 to
  // 300 gives -100 and -25 percent; from 0n only the difference is set.
  return {
    [`${name}_diff`]: shownAmount(now - former, currency),
    ...(former && { [`${name}_diff_pct`]: rateOf(now - former, former) }),
  }
}

/**
 * Accounts are matched by name. Those used only a year ago are added with an amount of 0n, so that
 * their drop shows: 500 then and nothing now gives a difference of -500. A new account has its
 * full amount as the difference.
 */
function comparePayments(now: Sum[], former: Sum[], currency: string): PaymentMethod[] {
  const before = new Map(former.map(({ name, amount }) => [name, amount]))
  const gone = former.filter(({ name }) => !now.some((sum) => sum.name === name))
  return [...now, ...gone.map((sum) => ({ ...sum, amount: 0n }))].map(({ name, amount }) => ({
    name,
    amount: shownAmount(amount, currency),
    diff: shownAmount(amount - (before.get(name) ?? 0n), currency),
  }))
}

/** In percent with one decimal; negative for a loss. */
export const rateOf = (part: bigint, whole: bigint) => Number(roundDivide(part, 1000n, whole)) / 10
