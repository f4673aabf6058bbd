/*
 * Words the extra lines that can follow a sum in a chat answer, with one function per kind of
 * detail in `DETAILS`. Each gets one side of a summary and a context, and returns lines for the
 * caller to join. `Detail` comes from the keys of that table, so a new entry is at once a valid
 * name. The side must have records: some functions divide by its count, or read its largest record
 * or latest day without a check, so callers deal with empty sums first.
 */
import { roundDivide } from '@/ledger/cents'
import { dayName, fullMonthName } from '@/ledger/date-names'
import { addDays, dayIn, mondayOf, monthAfter, monthOf } from '@/ledger/dates'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { TransactionRow } from '@/ledger/types'
import { tellAmount } from '../../accounting/amounts'
import { countDays, dayNameIn, type Period } from '../../accounting/period'
import type { Side, Sum } from '../../accounting/summary'

// What can be told of a sum beside the sum itself, in lines of the chat.

export type Detail = keyof typeof DETAILS

interface Context {
  /** The days of the period that have been, and have records. */
  days: Period
  currency: string
  /** All of the period, where the sum is a part of it. */
  whole: Side
}

/**
 * Cuts shares and rankings; the list of months is not limited by it.
 */
const MOST_LINES = 5
const LONGEST_NAME = 24

export const DETAILS = {
  CATEGORIES: ({ categories, amount }: Side, { currency }: Context) => [
    '## 按分类',
    ...tellShares(categories, amount, currency),
  ],

  // Compared by identity, not by value: the caller passes the same object as `whole` when the sum
  // is no part of a larger one. It would then be 100% of itself, so the split by category is told
  // instead.
  SHARE: (side: Side, { currency, whole }: Context) =>
    side === whole
      ? tellShares(side.categories, side.amount, currency)
      : [`占总额 ${tellAmount(whole.amount, currency)} 的 ${percentOf(side.amount, whole.amount)}%。`],

  ACCOUNTS: ({ accounts, amount }: Side, { currency }: Context) => [
    '## 按账户',
    ...tellShares(accounts, amount, currency),
  ],

  // `count` covers all records, while `largest` may hold fewer; the heading speaks of the largest
  // ones only when some are left out.
  LARGEST: ({ largest, count }: Side, { days, currency }: Context) => [
    count > largest.length ? `## 金额最大的 ${largest.length} 笔` : '## 明细',
    ...largest.map(
      (row) => `- ${dayNameIn(days, row.trans_date)} ${labelOf(row)} ${amountOf(row, currency)}`,
    ),
  ],

  AVERAGE: (side: Side, { days, currency }: Context) => [
    `日均 **${tellAmount(averageOf(side, days), currency)}**，按 ${countDays(days)} 天计。`,
  ],

  EACH: ({ amount, count }: Side, { currency }: Context) => [
    `平均每笔 **${tellAmount(roundDivide(amount, 1n, BigInt(count)), currency)}**。`,
  ],

  // The number of days stays the same without the record: 900 over 3 days is 300 a day, and
  // without a record of 600 it is 100.
  WITHOUT_LARGEST: (side: Side, { days, currency }: Context) => {
    const [row] = side.largest
    const rest = averageOf(side, days, row)
    return [
      `去掉最大的一笔「${labelOf(row!)}」${amountOf(row!, currency)}，日均 **${tellAmount(rest, currency)}**，按 ${countDays(days)} 天计。`,
    ]
  },

  LATEST: (side: Side, { days, currency }: Context) => {
    // ISO days sort as text in order of time, so the last key is the latest day.
    const day = [...side.days.keys()].sort().at(-1)!
    return [`最近一次是${dayNameIn(days, day)}，${tellAmount(side.days.get(day)!, currency)}。`]
  },

  DAYS: (side: Side, { days, currency }: Context) => [
    '## 金额最多的几天',
    ...rank(side.days).map(([day, amount]) => `- ${dayNameIn(days, day)} ${tellAmount(amount, currency)}`),
  ],

  // Lists the months that have records, but averages over the full months of the period, those
  // without records included. A month cut short by the period's edge is listed and not averaged.
  MONTHS: (side: Side, { days, currency }: Context) => {
    const sums = addUpBy(side.days, monthOf)
    const whole = wholeMonths(days)
    const amount = whole.reduce((sum, month) => sum + (sums.get(month) ?? 0n), 0n)
    // One full month would only repeat its own sum, so an average needs two. False and 0n both
    // drop the line.
    const average = whole.length > 1 && roundDivide(amount, 1n, BigInt(whole.length))
    return [
      ...(average ? [`平均每月 **${tellAmount(average, currency)}**，按 ${whole.length} 个整月计。`] : []),
      '## 各月',
      ...[...sums].sort().map(([month, sum]) => `- ${fullMonthName(month)} ${tellAmount(sum, currency)}`),
    ]
  },

  WEEKS: (side: Side, { days, currency }: Context) => {
    const weeks = addUpBy(side.days, mondayOf)
    return [
      '## 金额最多的几周',
      ...rank(weeks).map(
        ([monday, amount]) =>
          `- ${dayNameIn(days, monday)}至${dayName(addDays(monday, 6))} ${tellAmount(amount, currency)}`,
      ),
    ]
  },
}

/** What a day has come to. As in the charts, what is dated ahead is no part of it yet. */
function averageOf(side: Side, days: Period, without?: TransactionRow): bigint {
  // The sum must cover the same days as `countDays`, so later ones are left out.
  const begun = [...side.days].filter(([day]) => day <= days.last)
  const amount = sumExact(begun.map(([, sum]) => sum))
  // A record dated after the last day was never added above, so it must not be taken off either.
  const left = without && without.trans_date <= days.last ? BigInt(without.amount_minor!) : 0n
  return roundDivide(amount - left, 1n, BigInt(countDays(days)))
}

/**
 * Percentages refer to `whole`, not to the lines shown. Seven sums give five lines and one saying
 * that 2 more exist.
 */
function tellShares(sums: Sum[], whole: bigint, currency: string): string[] {
  const lines = sums
    .slice(0, MOST_LINES)
    .map(({ name, amount }) => `- ${name} ${tellAmount(amount, currency)}，占 ${percentOf(amount, whole)}%`)
  return sums.length > MOST_LINES ? [...lines, `- 另有 ${sums.length - MOST_LINES} 项`] : lines
}

/**
 * From 2024-01-15 to 2024-03-31 this gives February and March: January begins before `first`. If
 * the period ended on 2024-03-30, the loop would stop before March.
 */
function wholeMonths({ first, last }: Period): string[] {
  const months: string[] = []
  for (let month = monthOf(first); dayIn(month, 31) <= last; month = monthAfter(month, 1)) {
    if (first <= `${month}-01`) months.push(month)
  }
  return months
}

function addUpBy(days: Map<string, bigint>, nameOf: (day: string) => string): Map<string, bigint> {
  const sums = new Map<string, bigint>()
  for (const [day, amount] of days) sums.set(nameOf(day), (sums.get(nameOf(day)) ?? 0n) + amount)
  return sums
}

const rank = (sums: Map<string, bigint>) =>
  [...sums].sort(([, a], [, b]) => (a < b ? 1 : -1)).slice(0, MOST_LINES)

/** What a record says of itself, on one short line. */
export function labelOf({ notes, category_name }: TransactionRow): string {
  // Notes of nothing but spaces fall through to the category name. Spreading splits by code
  // points, so the cut can't tear a surrogate pair apart.
  const words = [...(notes?.replace(/\s+/g, ' ').trim() || category_name || '未分类')]
  return words.length > LONGEST_NAME ? `${words.slice(0, LONGEST_NAME).join('')}…` : words.join('')
}

const amountOf = ({ amount_minor }: TransactionRow, currency: string) =>
  tellAmount(BigInt(amount_minor!), currency)
