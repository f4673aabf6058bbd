import type { Entry } from './book'
import { inYuan } from './ideas'

// Files of old bills, as people get them from their bank: the months overlap, and so do the files.

export type Bill = Pick<Entry, 'type' | 'amount' | 'day' | 'notes'>

export const BILLS: Bill[] = Array.from({ length: 8 }, (_, index) => ({
  type: index % 4 === 3 ? 'INCOME' : 'EXPENSE',
  amount: 1_000 + index,
  day: `2027-0${1 + Math.floor(index / 4)}-0${1 + index}`,
  notes: `账单${index + 1}`,
}))

const FILES = new Map([
  ['一月.csv', BILLS.slice(0, 5)],
  ['二月.csv', BILLS.slice(3)],
])

export const FILE_NAMES = [...FILES.keys()]

export const billsIn = (name: string) => FILES.get(name)!

export function billFile(name: string): File {
  const lines = billsIn(name).map(({ type, amount, day, notes }) =>
    [day, type === 'INCOME' ? '收入' : '支出', inYuan(amount), notes].join(),
  )
  return new File([['日期,收支类型,金额,备注', ...lines].join('\n')], name)
}
