import { expect, test } from 'vitest'
import type { AssetClass } from '@/protocol/vault'
import { findInstruments, titleOf, type BankFilter } from './find-instruments'
import { InstrumentCatalog } from './instruments'

const find = (kind: AssetClass, query: string, bank: BankFilter = '全部') =>
  findInstruments(kind, bank, query).map(({ symbol }) => symbol)

test('the catalogue is whole', () => {
  expect(new Set(InstrumentCatalog.map(({ symbol }) => symbol)).size).toBe(44)
  const cells = InstrumentCatalog.flatMap((instrument) => Object.values(instrument))
  expect(cells.filter((cell) => cell === '' || cell === undefined || Number.isNaN(cell))).toEqual([])
  expect(InstrumentCatalog.find(({ symbol }) => symbol === 'SPDB_TTL01')).toMatchObject({
    bank_name: '浦发银行',
    redeem_type: '每日可赎',
    desc: '浦发银行 · 稳健低波的现金管理理财',
  })
})

test.each<[AssetClass, string, BankFilter, string[]]>([
  ['WEALTH', 'cmb', '全部', ['CMB_ZZB01', 'CMBC_TTZL01']],
  ['WEALTH', '兴银', '全部', ['Y05A9TTL964N', '9A100001']],
  ['WEALTH', '兴银', '工商银行', []],
  ['WEALTH', '64号', '全部', ['Y05A9TTL964N']],
  ['WEALTH', '', '微众/网商', ['WEBANK_HQ01', 'MYBANK_YLB01']],
  ['FUND', '501', '工商银行', ['501206', '501207', '501208']],
  ['FUND', 'htf', '全部', ['501206']],
  ['FUND', '-', '全部', []],
  ['GOLD', 'AU100G', '全部', ['Au100g', 'Au9999', 'XAUUSD']],
])('among %s "%s" at %s finds %o', (kind, query, bank, symbols) => {
  expect(find(kind, query, bank)).toEqual(symbols)
})

test('after a pick the others follow it', () => {
  const fund = InstrumentCatalog.find(({ symbol }) => symbol === '161725')!
  const found = find('FUND', titleOf(fund))
  expect([found[0], found.length]).toEqual(['161725', 15])
})
