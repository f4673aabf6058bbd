/** The month that the built-in rates are of. */
export const OFFLINE_RATES_MONTH = '2026-09'

/** Units of each currency for 1 CNY: what counts when nobody can be asked. */
export const OFFLINE_RATES: Readonly<Record<string, number>> = {
  CNY: 1,
  USD: 0.1388,
  EUR: 0.1282,
  JPY: 20.833,
  HKD: 1.087,
  GBP: 0.1075,
  AUD: 0.2105,
  CAD: 0.1887,
  SGD: 0.1835,
  KRW: 188.68,
}

/** The rates that can be reckoned with: a rate of 0 would make a currency worth nothing, or anything. */
export function readRates(received: unknown): Record<string, number> | undefined {
  if (typeof received !== 'object' || received === null) return undefined
  const rates = Object.entries(received).filter(([, rate]) => Number.isFinite(rate) && rate > 0)
  return rates.length ? Object.fromEntries(rates) : undefined
}
