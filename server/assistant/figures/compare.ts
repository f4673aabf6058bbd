/*
 * Answers how two periods differ, with a sentence, a table and the expense categories that changed
 * most. Both summaries are read first; if either is empty nothing is compared, and `lookUp` tells
 * of the one that has records. Differences are the first period minus the second, in bigint minor
 * units, and `tellChange` puts them into words. With a subject, the balance and the category
 * changes are left out.
 */
import type { CategoryRow } from '@/ledger/types'
import { tellAmount } from '../../accounting/amounts'
import type { Answer } from './answer'
import type { Asked } from './asked'
import { lookUp, TYPE_NAMES, type Subject } from './look-up'
import type { Period } from '../../accounting/period'
import { isEmpty } from './report-month'
import { sumUp, type Sum } from '../../accounting/summary'

const MOST_CHANGES = 3

/** Sets two periods side by side. */
export async function compare(
  asked: Asked,
  [now, former]: [Period, Period],
  subject?: Subject,
  type?: CategoryRow['type'],
): Promise<Answer> {
  const { database, book, today } = asked
  // Same order as `now` and `former`: the filter for empty periods pairs them by index.
  const summaries = [
    await sumUp(database, book, now, subject?.selections),
    await sumUp(database, book, former, subject?.selections),
  ] as const
  const about = subject ? `「${subject.name}」的` : ''
  const empty = [now, former].filter((_, index) => isEmpty(summaries[index]!))
  if (empty.length) {
    const nothing = `${empty.map(({ name }) => name).join('和')}没有${about}收支记录，没法对比。`
    // Undefined when both periods are empty; then only the notice is sent.
    const other = [now, former].find((period) => !empty.includes(period))
    const found = other && (await lookUp(asked, { period: other, subject, details: [] }))
    return { content: nothing + (found?.content ?? '') }
  }

  const { currency } = book
  const [a, b] = summaries
  const isSpent = Boolean(a.EXPENSE.count || b.EXPENSE.count)
  // Without a type asked for, expenses lead as soon as either period has one.
  const main = type ?? (isSpent ? 'EXPENSE' : 'INCOME')
  const money = (minor: bigint) => tellAmount(minor, currency)
  const row = (name: string, one: bigint, other: bigint) =>
    `| ${name} | ${money(one)} | ${money(other)} | ${tellChange(one - other, money)} |`
  const rows: [name: string, one: bigint, other: bigint][] = [
    ['支出', a.EXPENSE.amount, b.EXPENSE.amount],
    ['收入', a.INCOME.amount, b.INCOME.amount],
  ]
  const changes = changesOf(a.EXPENSE.categories, b.EXPENSE.categories).slice(0, MOST_CHANGES)
  // ISO days compare as text. On the last day itself the period already counts as over.
  const isUnfinished = now.first <= today && today < now.last
  return {
    content: [
      `${now.name}${subject ? `「${subject.name}」` : ''}${TYPE_NAMES[main]}${tellChangeFrom(former, a[main].amount - b[main].amount, money)}。`,
      `| | ${headingsOf(now, former).join(' | ')} | 变化 |`,
      '|---|---|---|---|',
      ...rows.filter(([, ...amounts]) => !subject || amounts.some(Boolean)).map((amounts) => row(...amounts)),
      ...(subject
        ? []
        : [row('结余', a.INCOME.amount - a.EXPENSE.amount, b.INCOME.amount - b.EXPENSE.amount)]),
      ...(changes.length && !subject ? ['## 变化最大的支出分类'] : []),
      ...(subject ? [] : changes.map(({ name, amount }) => `- ${name}${tellChange(amount, money)}`)),
      ...(isUnfinished ? [`${now.name}还没结束。`] : []),
    ].join('\n'),
  }
}

/** A phone is narrow: the year stands there only where there are two. */
function headingsOf(...periods: Period[]): string[] {
  const names = periods.map(({ name }) => name)
  // The lookahead wants something after the year, so 2024年5月 becomes 5月 while 2024年 stays whole.
  const shorter = names.map((name) => name.replace(/^\d{4}年(?=.)/, ''))
  // Collects what was cut off, or an empty text for a name left whole. With one shared year the
  // short names are enough; 2024年1月 beside 2023年12月 gives two, and both keep their year.
  const years = new Set(names.map((name, index) => name.slice(0, name.length - shorter[index]!.length)))
  return years.size === 1 ? shorter : names
}

const tellChangeFrom = ({ name }: Period, change: bigint, money: (minor: bigint) => string) =>
  change ? `比${name}${tellChange(change, money)}` : `与${name}持平`

function tellChange(change: bigint, money: (minor: bigint) => string): string {
  if (!change) return '持平'
  return change > 0n ? `多 ${money(change)}` : `少 ${money(-change)}`
}

/**
 * Starts from the current amounts and takes the former ones off, matched by name. A category found
 * only in `former` therefore comes out negative: nothing now and 300 before gives -300, which
 * ranks above a rise of 200 because the sign is ignored in sorting.
 */
function changesOf(now: Sum[], former: Sum[]): { name: string; amount: bigint }[] {
  const changes = new Map(now.map(({ name, amount }) => [name, amount]))
  for (const { name, amount } of former) changes.set(name, (changes.get(name) ?? 0n) - amount)
  return [...changes]
    .map(([name, amount]) => ({ name, amount }))
    .filter(({ amount }) => amount)
    .sort((a, b) => (size(a.amount) < size(b.amount) ? 1 : -1))
}

/**
 * `Math.abs` throws on a bigint.
 */
const size = (amount: bigint) => (amount < 0n ? -amount : amount)
