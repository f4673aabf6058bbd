import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { OFFLINE_RATES, readRates } from '@/ledger/exchange-rates'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'

const LONGEST_WAIT = 2_000
const FRESH_MS = 60 * 60_000
const TRY_AGAIN_AFTER = 60_000

interface Fetched {
  rates: Record<string, number>
  time: number
}

/** Asks the service that the household has named, if any. Until it has answered once, the built-in rates count. */
export function exchangeRateRoutes(app: App, { ratesUrl }: Household) {
  let latest: Promise<Fetched | undefined> = Promise.resolve(undefined)
  let askAgainAt = 0

  serve(app, 'GET /api/v1/tools/exchange-rates', {}, async () => {
    // Whoever comes meanwhile waits for the same answer.
    if (ratesUrl && Date.now() >= askAgainAt) latest = refresh(ratesUrl, latest)
    const known = await latest
    if (!known) return { success: true, source: 'offline_benchmark', rates: OFFLINE_RATES }
    const { rates, time } = known
    if (Date.now() < time + FRESH_MS) return { success: true, rates }
    return { success: true, rates, updated_at: `${formatLocalDate(time)} ${formatChinaTime(time)}` }
  })

  async function refresh(url: string, before: typeof latest) {
    askAgainAt = Date.now() + TRY_AGAIN_AFTER
    const rates = await askService(url)
    if (!rates) return before
    askAgainAt = Date.now() + FRESH_MS
    return { rates, time: Date.now() }
  }
}

async function askService(address: string) {
  try {
    const { url, headers } = readAddress(address)
    const reply = await fetch(url, { headers, signal: AbortSignal.timeout(LONGEST_WAIT) })
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    const { rates } = (await reply.json()) as { rates?: unknown }
    return readRates(rates)
  } catch (error) {
    const { message, code } = ((error as Error).cause ?? error) as NodeJS.ErrnoException
    // Not the whole error: it may hold the address, and that a password.
    console.warn('The exchange rates could not be fetched:', message || code)
    return undefined
  }
}

/** `fetch` takes no address with a password in it. */
function readAddress(address: string) {
  const url = new URL(address)
  const login = [url.username, url.password].map(decodeURIComponent).join(':')
  url.username = url.password = ''
  const headers = { authorization: `Basic ${Buffer.from(login).toString('base64')}` }
  return { url, headers: login === ':' ? undefined : headers }
}
