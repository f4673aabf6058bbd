import type { AssetClass } from '@/protocol/vault'
import { MARKET_ROWS, WEALTH_ROWS } from './instrument-rows'

/** An instrument that can be picked. Its figures are for orientation, and no quotes. */
export interface Instrument {
  symbol: string
  name: string
  asset_class: AssetClass
  asset_class_name: string
  badge: string
  desc: string
  pinyin: string
  py_abbr: string
  /** In its own currency. */
  default_nav: number
  currency: string
  default_chg: number
  /** Only `WEALTH` has these. */
  bank_name?: string
  issuer?: string
  seven_day_apy?: number
  daily_yield_10k?: number
  risk_level?: string
  invest_type?: string
  redeem_type?: string
}

export const InstrumentCatalog: readonly Instrument[] = [
  ...readRows(MARKET_ROWS).map(
    ([symbol, name, asset_class, asset_class_name, currency, nav, change, badge, pinyin, py_abbr, desc]) => ({
      symbol,
      name,
      asset_class: asset_class as AssetClass,
      asset_class_name,
      badge,
      desc,
      pinyin,
      py_abbr,
      default_nav: Number(nav),
      currency,
      default_chg: Number(change),
    }),
  ),
  ...readRows(WEALTH_ROWS).map(
    ([symbol, name, bank_name, issuer, apy, daily, redeem_type, badge, pinyin, py_abbr, desc]) => ({
      symbol,
      name,
      asset_class: 'WEALTH' as const,
      asset_class_name: '稳健银行理财',
      badge,
      desc,
      pinyin,
      py_abbr,
      default_nav: 1,
      currency: 'CNY',
      default_chg: 0.01,
      bank_name,
      issuer,
      seven_day_apy: Number(apy),
      daily_yield_10k: Number(daily),
      risk_level: '安逸型R1',
      invest_type: '现金类',
      redeem_type,
    }),
  ),
]

function readRows(rows: string) {
  const lines = rows.trim().split('\n')
  return lines.map((line) => line.split(' | ') as Cells)
}

type Cells = [string, string, string, string, string, string, string, string, string, string, string]
