import type { AssetClass } from '@/protocol/vault'

/** What a list shows of a class: a sign on a tile, and the colours of its bar and of its name beside it. */
export interface ClassLook {
  emoji: string
  tile: string
  bar: string
  name: string
}

const SKY: ClassLook = { emoji: '🏦', tile: 'bg-sky-soft', bar: 'bg-sky-500', name: 'text-sky' }

export const CLASS_LOOKS: Record<AssetClass, ClassLook> = {
  GOLD: { emoji: '🪙', tile: 'bg-amber-soft', bar: 'bg-amber-400', name: 'text-amber' },
  FUND: { emoji: '📊', tile: 'bg-purple-soft', bar: 'bg-purple-500', name: 'text-purple' },
  STOCK: { emoji: '📈', tile: 'bg-rose-soft', bar: 'bg-rose-400', name: 'text-rose' },
  CRYPTO: SKY,
  WEALTH: SKY,
}

/** What its page says of a class; the risk and the ways of investing and redeeming only where the holding has none. */
export interface ClassFacts {
  label: string
  sign: string
  tile: string
  risk: string
  investing: string
  redeeming: string
  unit: string
}

export const CLASS_FACTS: Record<AssetClass, ClassFacts> = {
  FUND: {
    label: '公募基金',
    sign: '📈',
    tile: 'bg-amber-soft',
    risk: '中风险R3',
    investing: '契约型开放式/LOF',
    redeeming: 'T+1 交易日确认',
    unit: '份',
  },
  STOCK: {
    label: '股票证券',
    sign: '📊',
    tile: 'bg-rose-soft',
    risk: '进取型R4',
    investing: 'A股主板/ETF',
    redeeming: 'T+1 交易交收',
    unit: '股',
  },
  GOLD: {
    label: '贵金属',
    sign: '🪙',
    tile: 'bg-amber-soft',
    risk: '稳健型R2',
    investing: '现货贵金属',
    redeeming: '实时回购交割',
    unit: '克',
  },
  CRYPTO: {
    label: '数字资产',
    sign: '₿',
    tile: 'bg-purple-soft',
    risk: '高波动R5',
    investing: 'Web3加密资产',
    redeeming: '7×24小时链上清算',
    unit: '份',
  },
  WEALTH: {
    label: '银行理财',
    sign: '🏦',
    tile: 'bg-sky-soft',
    risk: '安逸型R1',
    investing: '现金管理类',
    redeeming: 'T+0/T+1 快速赎回',
    unit: '份',
  },
}

/** What can be entered. */
export interface QuickClass {
  asset_class: AssetClass
  emoji: string
  label: string
  /** What is meant by the class at first. */
  symbol: string
  name: string
}

export const quickAssetClasses: QuickClass[] = [
  {
    asset_class: 'GOLD',
    emoji: '🪙',
    label: '实物贵金属',
    symbol: 'Au9999',
    name: '投资实物黄金 (Au9999)',
  },
  {
    asset_class: 'FUND',
    emoji: '📊',
    label: '公募基金/ETF',
    symbol: '501206',
    name: '汇添富创新未来混合(LOF)',
  },
  { asset_class: 'STOCK', emoji: '📈', label: '股票/QDII', symbol: '513100', name: '国泰纳斯达克100 ETF' },
  { asset_class: 'WEALTH', emoji: '🏦', label: '稳健银行理财', symbol: '', name: '' },
]
