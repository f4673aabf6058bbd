import { Type, type Static } from 'typebox'
import { nullable } from './fields'

// The vault opens with a PIN or a passkey, for one person and one login. What lies in it belongs to a person and a book,
// and every request for it carries the vault token. All amounts are yuan, all rates percent.

const Pin = Type.String({ pattern: '^\\d{4}$', otherwise: '金库 PIN 为 4 位数字' })

export interface VaultStatus {
  has_pin: boolean
}

export type PinQuestion = Static<typeof PinQuestion>
export const PinQuestion = Type.Object({ pin: Pin })

/** Over an existing PIN it takes an open vault or the login password. */
export type NewPin = Static<typeof NewPin>
export const NewPin = Type.Object({ pin: Pin, master_password: Type.Optional(Type.String()) })

/** Opens the vault. */
export interface VaultOpened {
  success: boolean
  vault_token?: string
}

export const ASSET_CLASSES = ['GOLD', 'FUND', 'STOCK', 'CRYPTO', 'WEALTH'] as const
export type AssetClass = (typeof ASSET_CLASSES)[number]

/** As text it is exact. An empty text is as good as nothing. */
const figure = () => Type.Optional(nullable(Type.Union([Type.String({ maxLength: 40 }), Type.Number()])))
const words = (maxLength: number, otherwise: string) =>
  Type.Optional(nullable(Type.String({ maxLength, otherwise })))

/** A new holding, or what changes about one: a change may name a part only. */
export type HoldingFields = Static<typeof HoldingFields>
export const HoldingFields = Type.Object({
  symbol: words(50, '标的代码最长 50 个字符'),
  name: words(100, '标的名称最长 100 个字符'),
  /** A holding stays what it was when it was entered. */
  asset_class: Type.Optional(Type.Enum([...ASSET_CLASSES], { otherwise: '资产类别无效' })),
  holding_units: figure(),
  cost_price: figure(),
  /** Counts before `cost_price`, which follows from it. */
  total_cost: figure(),
  /** What one unit is worth today. For `WEALTH` it is always 1. */
  current_nav: figure(),
  /** The change of today. */
  daily_pnl_rate: figure(),
  seven_day_apy: figure(),
  daily_yield_10k: figure(),
  issuer: words(100, '发行机构最长 100 个字符'),
  risk_level: words(50, '风险等级最长 50 个字符'),
  invest_type: words(50, '投资类型最长 50 个字符'),
  redeem_type: words(50, '赎回类型最长 50 个字符'),
  first_purchase_date: words(10, '请选择有效日期'),
})

export type TopUp = Static<typeof TopUp>
export const TopUp = Type.Object({ amount: Type.Union([Type.String({ maxLength: 40 }), Type.Number()]) })

export type Redemption = Static<typeof Redemption>
export const Redemption = Type.Object({
  redeem_units: Type.Union([Type.String({ maxLength: 40 }), Type.Number()]),
})

/** Answers a top-up and a redemption. */
export interface HoldingBooked {
  message: string
  holding: PortfolioHolding
}

/** What is optional is absent where nobody knows it. A zero is a real zero. */
export interface PortfolioHolding {
  id: string
  symbol: string
  name: string
  asset_class: AssetClass
  holding_units: number
  cost_price: number
  total_cost: number
  market_value: number
  total_pnl: number
  total_pnl_rate: number
  /** For `WEALTH` what last midnight brought, for the others the change that was entered today. */
  daily_pnl: number
  daily_pnl_rate: number
  current_nav: number
  /** The day of `current_nav` and where it comes from. */
  nav_date_label: string
  /** True without a quote from the market: the value is worked out from what the owner entered. */
  is_offline: boolean
  issuer?: string
  risk_level?: string
  invest_type?: string
  redeem_type?: string
  first_purchase_date?: string
  /** At least 1. */
  holding_days?: number
  seven_day_apy?: number
  daily_yield_10k?: number
  /** Only `WEALTH` has these. */
  yesterday_income?: number
  last_yield_date?: string
  /** All that it ever earned, redeemed or not. */
  accumulated_income?: number
  holding_annual_rate?: number
  /** Oldest trades first, newest yields first. */
  extra_data: { trade_records: HoldingTradeRecord[]; yield_records: HoldingYieldRecord[] }
  /** Oldest first. */
  known_days: HoldingDay[]
}

/** What is known of a holding on a day. */
export interface HoldingDay extends Partial<
  Pick<
    PortfolioHolding,
    'seven_day_apy' | 'daily_yield_10k' | 'current_nav' | 'daily_pnl_rate' | 'total_pnl_rate'
  >
> {
  date: string
}

export interface HoldingTradeRecord {
  date: string
  type: '首次申购' | '追加申购' | '赎回'
  units: number
  amount: number
  /** For each unit. */
  cost: number
}

export interface HoldingYieldRecord {
  date: string
  type: string
  amount: number
  apy?: number
  /** What 10,000 units earned. */
  per_10k?: number
}

export interface PortfolioSummary {
  total_valuation: number
  daily_pnl: number
  daily_pnl_rate: number
  total_pnl: number
  total_pnl_rate: number
  holdings_count: number
  /** In the order in which they were entered. */
  holdings: PortfolioHolding[]
  /** The largest first. */
  distribution: { asset_class: AssetClass; name: string; ratio_percent: number }[]
}

export type QuoteQuestion = Static<typeof QuoteQuestion>
export const QuoteQuestion = Type.Object({ symbol: Type.String() })

export interface QuotePreview {
  success: boolean
  nav_value?: number
  change_rate?: number
  quote_date?: string
}

// Passkeys.

export interface PasskeyStatus {
  /** Whether this address can have passkeys at all. */
  configured: boolean
  registered: boolean
}

/** What the browser needs to make a passkey, or to sign with one, as JSON. */
export interface PasskeyOptions<Options = unknown> {
  challenge_id: string
  publicKey: Options
}

const Bytes = Type.String({ pattern: '^[A-Za-z0-9_-]*$' })

const Credential = {
  id: Bytes,
  rawId: Bytes,
  type: Type.Literal('public-key'),
  authenticatorAttachment: Type.Optional(nullable(Type.String())),
  clientExtensionResults: Type.Object({}),
}

/** A new passkey. */
export type PasskeyRegistration = Static<typeof PasskeyRegistration>
export const PasskeyRegistration = Type.Object({
  challenge_id: Type.String(),
  credential: Type.Object({
    ...Credential,
    response: Type.Object({
      clientDataJSON: Bytes,
      attestationObject: Bytes,
      transports: Type.Array(Type.String({ maxLength: 30 }), { maxItems: 10 }),
    }),
  }),
})

export interface PasskeyRegistered {
  success: boolean
  registered: boolean
}

/** What a passkey has signed. `VaultOpened` is the answer. */
export type PasskeyAssertion = Static<typeof PasskeyAssertion>
export const PasskeyAssertion = Type.Object({
  challenge_id: Type.String(),
  credential: Type.Object({
    ...Credential,
    response: Type.Object({
      clientDataJSON: Bytes,
      authenticatorData: Bytes,
      signature: Bytes,
      userHandle: Type.Optional(nullable(Bytes)),
    }),
  }),
})
