import type { CsvRow } from '@/base/csv'
import { Failure } from '@/base/failure'
import { DIRECTIONS } from '@/ledger/directions'
import type { CategoryRow } from '@/ledger/types'
import { textsAt, type Columns } from './columns'

export interface Money {
  type: CategoryRow['type']
  /** Without a sign. */
  amount: string
}

/** Nothing for a line that is no bill. */
type ReadMoney = (row: CsvRow) => Money | undefined

/**
 * Tells where the money of each line went: a column of its own says so, or there is one for what came in and one for what
 * went out, or the amounts have signs.
 */
export function moneyReader(columns: Columns, rows: CsvRow[]): ReadMoney {
  const { type, amount, income, expense } = columns
  if (type.length && amount.length) {
    return (row) => {
      const direction = DIRECTIONS.get(textsAt(type, row)[0] ?? '')
      return direction && { type: direction, amount: withoutSign(amountAt(amount, row)) }
    }
  }
  if (income.length || expense.length) {
    return (row) => {
      const [earned = '', spent = ''] = [income, expense].map((places) => withoutSign(amountAt(places, row)))
      if (!isNothing(spent)) return { type: 'EXPENSE', amount: spent }
      return isNothing(earned) ? undefined : { type: 'INCOME', amount: earned }
    }
  }
  return signReader(columns, rows)
}

function signReader(columns: Columns, rows: CsvRow[]): ReadMoney {
  const writtenIn = (row: CsvRow) => amountAt(columns.amount, row)
  if (!rows.some((row) => /^[+-]/.test(writtenIn(row)))) {
    throw new Failure('没有找到「收支类型」一列，金额也没有正负号，分不清收入和支出')
  }
  const minus = rows.filter((row) => writtenIn(row).startsWith('-'))
  const spentWithMinus = !isOfCreditCard(columns, rows, minus)
  return (row) => {
    const written = writtenIn(row)
    if (!written) return undefined
    const isSpent = written.startsWith('-') === spentWithMinus
    return { type: isSpent ? 'EXPENSE' : 'INCOME', amount: withoutSign(written) }
  }
}

const PAID_BACK = /还款|退款|退货|返现|冲[正账销]/
const EARNED = /工资|代发|[转汇存]入/

/** A credit card has no balance, and a minus only before what it got back. */
const isOfCreditCard = ({ balance }: Columns, rows: CsvRow[], minus: CsvRow[]) =>
  !balance.length && minus.length > 0 && minus.every(says(PAID_BACK)) && !rows.some(says(EARNED))

const says = (words: RegExp) => (row: CsvRow) => row.cells.some((cell) => words.test(cell))

const isNothing = (amount: string) => /^[0.]*$/.test(amount)

const withoutSign = (amount: string) => amount.replace(/^[+-]/, '')

const amountAt = (places: number[], row: CsvRow) =>
  (textsAt(places, row)[0] ?? '')
    .normalize('NFKC')
    .replace(/[¥\s]/g, '')
    .replace(/,(?=\d{3}(?!\d))/g, '')
