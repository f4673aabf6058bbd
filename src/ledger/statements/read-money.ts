import { DIRECTIONS } from '../directions'
import { isUnpaid } from '../matching/unpaid'
import type { CategoryRow } from '../types'
import { textAt, type Columns } from './columns'

export interface Money {
  type: CategoryRow['type']
  /** Without a sign. */
  amount: string
}

/** Nothing for a line that is no payment. */
export type ReadMoney = (cells: string[]) => Money | undefined

/**
 * Tells where the money of each line went: a column of its own says so, or there is one for what came in and one for what
 * went out, or the amounts have signs. Nothing where a file says none of it. Some say only `above` their lines what they
 * are about.
 */
export function moneyReader(columns: Columns, lines: string[][], above = ''): ReadMoney | undefined {
  const read = byWord(columns, lines) ?? byColumn(columns, lines) ?? bySign(columns, lines, above)
  if (!read || !columns.state.length) return read
  const isPaid = tradeJudge(columns, lines)
  return (cells) => (isPaid(cells) ? read(cells) : undefined)
}

const REFUNDED = /退款成功/

/** Payment apps count what was given back neither as income nor as an expense. */
function byWord({ type, amount, state }: Columns, lines: string[][]): ReadMoney | undefined {
  if (!type.length || !amount.length) return undefined
  const directionOf = (cells: string[]) => {
    const trade = textAt(state, cells)
    const ofTrade = REFUNDED.test(trade) ? 'INCOME' : isUnpaid(trade) ? 'EXPENSE' : undefined
    return DIRECTIONS.get(textAt(type, cells)) ?? ofTrade
  }
  const told = (direction: Money['type']) => lines.filter((cells) => directionOf(cells) === direction)
  const readers = {
    INCOME: columnReader(amount, told('INCOME'), 'INCOME'),
    EXPENSE: columnReader(amount, told('EXPENSE'), 'EXPENSE'),
  }
  return (cells) => {
    const direction = directionOf(cells)
    return direction && readers[direction](cells)
  }
}

/** A trade that was closed was paid all the same when its refund stands in the file, under its number and some more. */
function tradeJudge({ state, reference }: Columns, lines: string[][]) {
  const numberOf = (cells: string[]) => textAt(reference, cells).split('_')[0]!
  const refunded = new Set(lines.filter((cells) => REFUNDED.test(textAt(state, cells))).map(numberOf))
  refunded.delete('')
  return (cells: string[]) => !isUnpaid(textAt(state, cells)) || refunded.has(numberOf(cells))
}

function byColumn({ income, expense }: Columns, lines: string[][]): ReadMoney | undefined {
  if (!income.length && !expense.length) return undefined
  const readers = [columnReader(expense, lines, 'EXPENSE'), columnReader(income, lines, 'INCOME')]
  return (cells) => readers.map((read) => read(cells)).find(({ amount }) => !isNothing(amount))
}

/** Where most amounts have no sign, one with a minus takes back: what was spent comes in again. */
function columnReader(places: number[], lines: string[][], type: Money['type']): (cells: string[]) => Money {
  const takenBack = type === 'EXPENSE' ? 'INCOME' : 'EXPENSE'
  const all = lines.map((cells) => amountAt(places, cells))
  const marked = all.filter((written) => written.startsWith('-')).length
  const isPlain = all.filter((written) => HAS_NO_SIGN.test(written)).length > marked
  return (cells) => {
    const written = amountAt(places, cells)
    return { type: isPlain && written.startsWith('-') ? takenBack : type, amount: withoutSign(written) }
  }
}

function bySign(columns: Columns, lines: string[][], above: string): ReadMoney | undefined {
  const writtenIn = (cells: string[]) => amountAt(columns.amount, cells)
  const isSigned = lines.some((cells) => /^[+-]/.test(writtenIn(cells)))
  const isOfCard = isSigned ? isSpentWithoutSign(columns, lines, above) : isBillOfCard(columns, above)
  if (!isSigned && !isOfCard) return undefined
  return (cells) => {
    const written = writtenIn(cells)
    if (!written) return undefined
    const isMarked = isSigned ? written.startsWith('-') : isPaidBack(cells)
    return { type: isMarked === isOfCard ? 'INCOME' : 'EXPENSE', amount: withoutSign(written) }
  }
}

const says = (words: RegExp) => (cells: string[]) => cells.some((cell) => words.test(cell))
const isPaidBack = says(/还款|退款|退货|返现|冲[正账销]/)
const isRefund = says(/退款|退货|返现/)
const isEarned = says(/工资|代发|[转汇存]入|结息/)

const NAMES_CARD = /信用卡|贷记卡/

/** On the bill of a credit card, which has no balance, a minus stands only before what came back. */
function isSpentWithoutSign(columns: Columns, lines: string[][], above: string): boolean {
  const { amount, balance } = columns
  if (balance.length) return false
  let [bought, others, marked, refunded] = [0, 0, 0, 0]
  for (const cells of lines) {
    const written = amountAt(amount, cells)
    if (written.startsWith('-')) {
      marked += isPaidBack(cells) ? 0 : 1
      refunded += isRefund(cells) ? 1 : 0
    } else if (HAS_NO_SIGN.test(written)) {
      others += 1
      bought += isEarned(cells) || isPaidBack(cells) ? 0 : 1
    }
  }
  // In a month without a purchase, a refund tells which sign gives back.
  if (!others) return refunded > 0 && isBillOfCard(columns, above)
  // Some discounts say nothing of themselves. Where it is no card, most lines have a minus.
  return 2 * bought > others && (NAMES_CARD.test(above) || bought > 3 * marked)
}

/** Only the bill of a credit card needs no signs at all. It names itself, or tells both when one paid and when that was booked. */
const isBillOfCard = ({ date, posted, balance }: Columns, above: string) =>
  !balance.length && (NAMES_CARD.test(above) || (posted.length > 0 && !posted.includes(date[0]!)))

/** And it is more than nothing. */
const HAS_NO_SIGN = /^[\d.]*[1-9]/

const isNothing = (amount: string) => /^[0.]*$/.test(amount)

const withoutSign = (amount: string) => amount.replace(/^[+-]/, '')

export const amountAt = (places: number[], cells: string[]) =>
  textAt(places, cells)
    .normalize('NFKC')
    .replace(/[¥元\s]|人民币|CNY|RMB/g, '')
    .replace(/,(?=\d{3}(?!\d))/g, '')
