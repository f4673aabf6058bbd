import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { CURRENCY_EXPONENTS, formatMinorUnits } from '@/ledger/money'
import { moneyText } from '@/ledger/money-text'
import type { AccountRow, TransactionRow } from '@/ledger/types'

export function accountKindLabel(type = '', groupType = ''): string {
  if (groupType === 'CREDIT' || type === 'CREDIT_CARD') return '信用卡'
  return { RECEIVABLE: '债权', PAYABLE: '债务', VIRTUAL: '网络账户', CASH: '现金' }[groupType] ?? '储蓄卡'
}

/** What is owed stands below zero. */
export const isDebt = ({ type, group_type = '' }: AccountRow) =>
  type === 'CREDIT_CARD' || ['CREDIT', 'PAYABLE'].includes(group_type)

/** Money that left the account bears a minus, also when it only went to another one. */
export function movesOut({ type, business_kind }: TransactionRow) {
  return type === 'EXPENSE' || Boolean(business_kind?.endsWith('_OUT'))
}

/** An amount of a correction, exact where its minor units are known. */
export function adjustedText(amount: string | number, minor: number | undefined, currency: string): string {
  const isExact = Number.isSafeInteger(minor) && CURRENCY_EXPONENTS[currency] !== undefined
  return isExact ? formatMinorUnits(minor!, currency) : moneyText(Number(amount), currency)
}

/** A time without a zone is one of UTC. */
export function adjustedAt(time?: string | null): string {
  const text = time ?? ''
  const moment = new Date(/(Z|[+-]\d\d:?\d\d)$/i.test(text) ? text : `${text}Z`)
  return Number.isNaN(moment.getTime())
    ? '—'
    : `${formatLocalDate(moment)} ${formatChinaTime(moment).slice(0, 5)}`
}
