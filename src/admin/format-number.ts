import { moneyText } from '@/ledger/money-text'
import type { Guarded } from '@/protocol/console/guarded'

/** Whether the server hides a figure or a note. A note that somebody wrote may have dots or stars in it, too. */
export const isMasked = (value: unknown) => value === '¥ ····' || value === '····'

/** A sum for the eye, without its sign. A masked one stays as the server sent it, and so does any other text. */
export function formatNumber(value: Guarded | null | undefined, currency = 'CNY'): string {
  if (typeof value !== 'string') return moneyText(value, currency)
  if (isMasked(value)) return value.replace(/^¥\s*/, '')
  const number = Number.parseFloat(value)
  return Number.isNaN(number) ? value : moneyText(number, currency)
}

const counts = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 0 })

/** How many there are. What is no number counts as none. */
export function formatCount(value: number | null | undefined): string {
  const count = Number(value ?? 0)
  return counts.format(Number.isFinite(count) ? count : 0)
}

/** For what could not be read, which is not none. */
export const countIfKnown = (value?: number) => (value === undefined ? '—' : formatCount(value))
