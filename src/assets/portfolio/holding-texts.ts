import { moneyText } from '@/ledger/money-text'

// The vault is always in yuan. What nobody knows is a dash, and a zero is a zero.

export const UNKNOWN = '—'
const HIDDEN = '****'

export const yuan = (amount: number | undefined) => withSign(amount, moneyText)

export const signedYuan = (amount: number | undefined) => plus(amount) + yuan(amount)

/** The same for a total that is hidden from other eyes. */
export const secretYuan = (amount: number | undefined, isHidden: boolean) =>
  isHidden ? HIDDEN : yuan(amount)
export const secretSignedYuan = (amount: number | undefined, isHidden: boolean) =>
  isHidden ? HIDDEN : signedYuan(amount)

export const signedAmount = (amount: number | undefined) =>
  amount === undefined ? UNKNOWN : plus(amount) + moneyText(amount)

const fourDecimals = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 4 })

/** With as many decimals as the price has, from 2 to 4. */
export const unitPrice = (price: number) => withSign(price, fourDecimals.format)

export const signedRate = (rate: number | undefined) =>
  rate === undefined ? UNKNOWN : `${plus(rate)}${fourDecimals.format(rate)}%`

export const decimals = (value: number | undefined, digits: number, unit = '') =>
  value === undefined ? UNKNOWN : value.toFixed(digits) + unit

/** Gains are red here, and losses green. */
export const toneOf = (result: number | undefined) => {
  if (result === undefined) return 'text-muted'
  return result >= 0 ? 'text-profit' : 'text-gain'
}

const MONTH_AND_DAY = /\d{4}-(\d{2}-\d{2})/

/** When the value of a unit was quoted. */
export function quoteLabel(label: string): string {
  if (!label) return '实时对账'
  const day = MONTH_AND_DAY.exec(label)?.[1]
  if (day) return `${day} ${label.includes('上一交易日') ? '盘后' : '实时'}`
  return label.replace(' (实时对账)', '').replace('(实时对账)', '实时').trim()
}

/** The same for a value that no market has confirmed. */
export function offlineLabel(label: string): string {
  if (!label) return '本地快照'
  const day = MONTH_AND_DAY.exec(label)?.[1]
  return `${day ?? label.replace(/[（(][^）)]*[）)]/, '').trim()}净值`
}

const plus = (value: number | undefined) => (value !== undefined && value >= 0 ? '+' : '')

function withSign(amount: number | undefined, format: (amount: number) => string) {
  if (amount === undefined) return UNKNOWN
  return `${amount < 0 ? '-' : ''}¥\u00a0${format(Math.abs(amount))}`
}
