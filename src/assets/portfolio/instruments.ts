import type { AssetClass } from '@/protocol/vault'
import { MARKET_ROWS, WEALTH_ROWS } from './instrument-rows'

/** An instrument that can be picked. */
export interface Instrument {
  symbol: string
  name: string
  asset_class: AssetClass
  asset_class_name: string
  badge: string
  desc: string
  pinyin: string
  py_abbr: string
  /** Only `WEALTH` has these. */
  bank_name?: string
  issuer?: string
  risk_level?: string
  invest_type?: string
  redeem_type?: string
}

export const InstrumentCatalog: readonly Instrument[] = [
  ...readRows(MARKET_ROWS).map(
    ([symbol, name, asset_class, asset_class_name, badge, pinyin, py_abbr, desc]) => ({
      symbol,
      name,
      asset_class: asset_class as AssetClass,
      asset_class_name,
      badge,
      desc,
      pinyin,
      py_abbr,
    }),
  ),
  ...readRows(WEALTH_ROWS).map(
    ([symbol, name, bank_name, issuer, redeem_type, badge, pinyin, py_abbr, desc]) => ({
      symbol,
      name,
      asset_class: 'WEALTH' as const,
      asset_class_name: '稳健银行理财',
      badge,
      desc,
      pinyin,
      py_abbr,
      bank_name,
      issuer,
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

type Cells = [string, string, string, string, string, string, string, string, string]
