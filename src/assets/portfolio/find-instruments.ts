import type { AssetClass } from '@/protocol/vault'
import { InstrumentCatalog, type Instrument } from './instruments'

/** The tabs by which wealth products are chosen. The last one stands for two banks. */
export const bankFilterList = [
  '全部',
  '兴业银行',
  '招商银行',
  '工商银行',
  '建设银行',
  '中国银行',
  '交通银行',
  '平安银行',
  '中信银行',
  '民生银行',
  '浦发银行',
  '微众/网商',
] as const

export type BankFilter = (typeof bankFilterList)[number]

/** What a search box shows of an instrument once it is picked. */
export const titleOf = ({ symbol, name }: Pick<Instrument, 'symbol' | 'name'>) => `${symbol} - ${name}`

/** The instruments of a class, those that are named exactly first; or else those that any word of the query speaks of. */
export function findInstruments(kind: AssetClass, bank: BankFilter, query: string): Instrument[] {
  const offered = InstrumentCatalog.filter((one) => one.asset_class === kind && isSoldBy(one, bank))
  const sought = query.trim().toLowerCase()
  if (!sought) return offered

  const isExact = (one: Instrument) =>
    [titleOf(one), one.symbol, one.name].some((text) => text.toLowerCase() === sought)
  if (offered.some(isExact)) return [...offered.filter(isExact), ...offered.filter((one) => !isExact(one))]

  const words = sought.split(/[\s/-]+/).filter(Boolean)
  return offered.filter((one) => {
    const { symbol, name, pinyin, py_abbr, bank_name = '', issuer = '' } = one
    const texts = [symbol, name, pinyin, py_abbr, bank_name, issuer].map((text) => text.toLowerCase())
    return words.some((word) => texts.some((text) => text.includes(word)))
  })
}

function isSoldBy({ asset_class, bank_name = '', issuer = '', name }: Instrument, bank: BankFilter) {
  if (asset_class !== 'WEALTH' || bank === '全部') return true
  const banks = bank.replace('银行', '').split('/')
  return banks.some((word) => [bank_name, issuer, name].some((text) => text.includes(word)))
}
