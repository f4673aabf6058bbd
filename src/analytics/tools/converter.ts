/*
 * Keeps the typed amount of a currency converter as text and turns it into converted amounts. Each
 * key maps the present text to the next one, and the text becomes a number only for +100 and for
 * converting. Rates are units of a currency for one yuan, and gaps in them are filled from the
 * offline table.
 */
import { OFFLINE_RATES } from '@/ledger/exchange-rates'

export interface ConverterCurrency {
  code: string
  name: string
  flag: string
  symbol: string
}

export const CONVERTER_CURRENCIES: ConverterCurrency[] = [
  { code: 'CNY', name: '人民币', flag: '🇨🇳', symbol: '¥' },
  { code: 'USD', name: '美元', flag: '🇺🇸', symbol: '$' },
  { code: 'EUR', name: '欧元', flag: '🇪🇺', symbol: '€' },
  { code: 'JPY', name: '日元', flag: '🇯🇵', symbol: '¥' },
  { code: 'HKD', name: '港币', flag: '🇭🇰', symbol: 'HK$' },
  { code: 'GBP', name: '英镑', flag: '🇬🇧', symbol: '£' },
  { code: 'AUD', name: '澳元', flag: '🇦🇺', symbol: 'A$' },
  { code: 'CAD', name: '加元', flag: '🇨🇦', symbol: 'C$' },
  { code: 'SGD', name: '新加坡元', flag: '🇸🇬', symbol: 'S$' },
  { code: 'KRW', name: '韩元', flag: '🇰🇷', symbol: '₩' },
]

export type ConverterKey = `${0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9}` | '00' | '.' | '+100' | 'AC' | 'DEL'

const LONGEST = 10

/** What the typed amount becomes with one more key. */
export function typeAmount(text: string, key: ConverterKey): string {
  if (key === 'AC') return '0'
  if (key === 'DEL') return text.slice(0, -1) || '0'
  // Answered before the length check, so it works on a full text too. Rounding to six decimals
  // removes the noise of binary fractions, and parsing again drops the trailing zeros.
  if (key === '+100') return String(Number.parseFloat((amountOf(text) + 100).toFixed(6)))
  // The key's own length counts: after nine characters "0" still fits, but "00" does not.
  if (text.length + key.length > LONGEST) return text
  if (key === '.') return text.includes('.') ? text : `${text}.`
  // A lone zero is replaced, so no amount begins with needless zeros.
  if (text === '0') return key === '00' ? text : key
  return text + key
}

export const amountOf = (text: string) => Number.parseFloat(text) || 0

export type Rates = Readonly<Record<string, number>>

/**
 * A rate of 0 also falls through to the offline one, which keeps the divisions below from dividing
 * by it.
 */
const rateOf = (rates: Rates, code: string) => rates[code] || OFFLINE_RATES[code] || 1

const whole = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 0 })
const cents = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

export function convertedAmountText(rates: Rates, text: string, base: string, code: string): string {
  // By way of the yuan: at 0.1388 dollars for one yuan, 100 dollars are 720.46 yuan.
  const value = (amountOf(text) / rateOf(rates, base)) * rateOf(rates, code)
  return ['JPY', 'KRW'].includes(code) ? whole.format(Math.round(value)) : cents.format(value)
}

export const inverseRateText = (rates: Rates, code: string) => (1 / rateOf(rates, code)).toFixed(4)
