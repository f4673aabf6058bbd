/*
 * Turns a period's expenses into suggestions for spending less. `adviseOn` sums up the period and
 * returns early when it holds no expense; otherwise it puts an introduction before the lines from
 * `suggestSavings`, which needs only a finished summary and no database. Amounts stay bigint minor
 * units until `tellAmount` words them.
 */
import { roundDivide } from '@/ledger/cents'
import { percentOf } from '@/ledger/exact-amounts'
import { tellAmount } from '../../accounting/amounts'
import type { Answer } from './answer'
import type { Asked } from './asked'
import { labelOf } from './details'
import type { Period } from '../../accounting/period'
import { sumUp, type Summary } from '../../accounting/summary'

/** Nobody saves by living without these. */
const NECESSARY = /房|住|医|药|孩子|长辈|宠物|学习|教育|保险|水电|物业|通讯|交通|未分类/
/**
 * Records that a category needs in the period to count as frequent; a bigint, like the count it is
 * compared with.
 */
const OFTEN = 4n

/** Up to three suggestions how to spend less, each with its figures from the book. */
export async function adviseOn({ database, book }: Asked, period: Period): Promise<Answer> {
  const summary = await sumUp(database, book, period)
  if (!summary.EXPENSE.count) {
    return { content: `${period.name}没有支出记录，还给不出有依据的建议。先记几天账，再来问我吧。` }
  }
  const suggestions = suggestSavings(summary, book.currency)
  const total = tellAmount(summary.EXPENSE.amount, book.currency)
  const intro = `${period.name}支出 **${total}**，${suggestions.length ? '可以先从这几处省起：' : '都是必要的花费，没有看到明显能省的地方。'}`
  return { content: [intro, ...suggestions.map((line) => `- ${line}`)].join('\n') }
}

export function suggestSavings({ EXPENSE, INCOME }: Summary, currency: string): string[] {
  const money = (minor: bigint) => tellAmount(minor, currency)
  const flexible = EXPENSE.categories.filter(({ name }) => !NECESSARY.test(name))
  const [most] = flexible
  // With no flexible category the callback never runs, so `most!` isn't read while it is
  // undefined.
  const often = flexible.find(({ name, count }) => name !== most!.name && BigInt(count) >= OFTEN)
  // More than a fifth of all expenses: of 1000, a record of 200 is not enough, one of 201 is.
  // Multiplying avoids a division that would round.
  const largest = EXPENSE.largest.find(
    (row) => BigInt(row.amount_minor!) * 5n > EXPENSE.amount && !NECESSARY.test(row.category_name ?? ''),
  )
  const missing = EXPENSE.amount - INCOME.amount
  // The order is the ranking, since only the first three texts are kept. A condition that fails
  // leaves undefined, false or 0n, which the filter drops.
  return [
    most &&
      `「${most.name}」花了 ${money(most.amount)}，占 ${percentOf(most.amount, EXPENSE.amount)}%。少花一成，就能省下 ${money(roundDivide(most.amount, 1n, 10n))}。`,
    often &&
      `「${often.name}」有 ${often.count} 笔，平均每笔 ${money(roundDivide(often.amount, 1n, BigInt(often.count)))}。少买一两次，一个月就看得出来。`,
    largest &&
      `「${labelOf(largest)}」一笔就花了 ${money(BigInt(largest.amount_minor!))}。这样的大件可以先等一周再决定。`,
    INCOME.amount &&
      missing > 0n &&
      `支出比收入多 ${money(missing)}。可以在「预算」里给「${(most ?? EXPENSE.categories[0]!).name}」定一个每月上限。`,
    most && `在「预算」里给「${most.name}」定一个上限，快超出时就会看到。`,
  ]
    .filter((line) => typeof line === 'string')
    .slice(0, 3)
}
