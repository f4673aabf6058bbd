import { Type } from 'typebox'
import { Failure } from '@/base/failure'
import { formatLocalDate, validateDate } from '@/ledger/calendar'
import { readFigure } from '@/ledger/figures'
import type { QuoteOfDay } from '../portfolio/quotes'
import { isLike } from '../requests/descriptions'
import { isWebAddress } from '../requests/web-address'

const LONGEST_WAIT = 5_000

const isAnswer = isLike(Type.Array(Type.Object({ symbol: Type.String() })))

interface ToldQuote {
  symbol: string
  nav_value?: string | number
  quote_date?: string
}

/**
 * Asks a source what the symbols are worth. It answers those that it knows:
 *
 *   GET http://192.168.1.20:8900/gold?symbols=518880,005827
 *   [{ "symbol": "518880", "nav_value": 7.912, "quote_date": "2027-01-15" }]
 *
 * What it throws goes on from the name of the source, as in 「数据源连不上」.
 */
export async function askSource(address: string | null, symbols: string[]): Promise<QuoteOfDay[]> {
  if (!address) throw new Failure('没有填写地址')
  if (!isWebAddress(address)) throw new Failure('不是以 http:// 或 https:// 开头、不带用户名和密码的地址')
  if (!symbols.length) return []
  const told = await readAnswer(addressFor(address, symbols))
  if (!isAnswer(told)) throw new Failure('的答复不是约定的格式')
  const wanted = told.filter(({ symbol }) => symbols.includes(symbol))
  const quotes = wanted.map(readQuote).filter((quote) => quote !== undefined)
  if (wanted.length && !quotes.length) throw new Failure('没有给出有效的净值')
  return quotes
}

function addressFor(address: string, symbols: string[]): URL {
  const url = new URL(address)
  url.searchParams.set('symbols', symbols.join(','))
  url.search = url.search.replaceAll('%2C', ',')
  return url
}

async function readAnswer(url: URL): Promise<unknown> {
  try {
    // What the family holds is told to whom the household has named, and to nobody else.
    const reply = await fetch(url, { redirect: 'manual', signal: AbortSignal.timeout(LONGEST_WAIT) })
    if (!reply.ok) throw new Failure(`答复 HTTP ${reply.status}`)
    return await reply.json()
  } catch (error) {
    if (error instanceof Failure) throw error
    const { name } = error as Error
    if (name === 'TimeoutError') throw new Failure(' 5 秒内没有回答')
    throw new Failure(name === 'SyntaxError' ? '的答复不是约定的格式' : '连不上，或中途断开')
  }
}

/** Nothing for a value that is none. One of a day to come would count until then. */
function readQuote({ symbol, nav_value, quote_date }: ToldQuote): QuoteOfDay | undefined {
  try {
    const value = readFigure(nav_value)
    const day = validateDate(quote_date)
    return value && value > 0n && day <= formatLocalDate() ? { symbol, day, value } : undefined
  } catch {
    return undefined
  }
}
