/*
 * Supplies the fixed records that the sample home page and the sample chart both draw from, so
 * that their sums agree. Short rows are spread into full records of one made-up book.
 */
import type { TransactionRow } from '@/ledger/types'

/** The day on which all samples were taken. */
export const TODAY = '2026-11-03'

/** A few records, as anybody has them. */
export const SAMPLE_RECORDS: TransactionRow[] = (
  [
    ['sample-lunch', TODAY, 'EXPENSE', 38, '午间简餐', '餐饮', 'food', '微信钱包', '日常'],
    ['sample-books', TODAY, 'EXPENSE', 90, '周末阅读计划', '书籍', 'book', '银行卡', null],
    ['sample-salary', '2026-11-02', 'INCOME', 6500, '本月工资', '工资', 'salary', '银行卡', null],
    ['sample-transit', '2026-11-02', 'EXPENSE', 16, '通勤交通', '交通', 'transport', '支付宝', null],
  ] as const
).map(([id, trans_date, type, amount, notes, category_name, category_icon, account_name, tag]) => ({
  id,
  book_id: 'preview',
  trans_date,
  type,
  amount,
  notes,
  category_name,
  category_icon,
  account_name,
  tag,
}))

/**
 * The three expenses give 38 + 90 + 16 = 144; no records give 0.
 */
export const sumOf = (records: TransactionRow[]) =>
  records.reduce((sum, { amount }) => sum + Number(amount), 0)
