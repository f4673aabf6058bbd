import { OFFLINE_RATES, readRates } from '@/ledger/exchange-rates'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'

const LONGEST_WAIT = 2_000
const FRESH_MS = 60 * 60_000

/** Asks the service that the household has named, if any. Without its answer, the built-in rates count. */
export function exchangeRateRoutes(app: App, { ratesUrl = '' }: Household) {
  let known: { rates: Record<string, number>; time: number } | undefined

  serve(app, 'GET /api/v1/tools/exchange-rates', {}, async () => {
    if (!known || Date.now() - known.time > FRESH_MS) {
      const rates = ratesUrl ? await askService(ratesUrl) : undefined
      known = rates && { rates, time: Date.now() }
    }
    if (known) return { success: true, rates: known.rates }
    return { success: true, source: 'offline_benchmark', rates: OFFLINE_RATES }
  })
}

async function askService(url: string) {
  try {
    const reply = await fetch(url, { signal: AbortSignal.timeout(LONGEST_WAIT) })
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    const { rates } = (await reply.json()) as { rates?: unknown }
    return readRates(rates)
  } catch (error) {
    console.warn('The exchange rates could not be fetched:', error)
    return undefined
  }
}
