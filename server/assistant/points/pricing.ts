import {
  AI_BASE_POINTS_PER_CNY,
  costOfTokens,
  DEFAULT_AI_PRICING_RULES,
  type AIPricingRules,
  type Tokens,
} from '@/ledger/assistant/pricing'
import type { AIRateConfig } from '@/protocol/console/ai'
import type { Database } from '../../database/database'
import { keepSetting, readSetting } from '../../database/settings'

const RULES = 'ai_pricing_rules'
const RATE = 'ai_points_rate'

export const readPricingRules = (database: Database) =>
  readSetting<AIPricingRules>(database, RULES) ?? DEFAULT_AI_PRICING_RULES

export const keepPricingRules = (database: Database, rules: AIPricingRules) =>
  keepSetting(database, RULES, rules)

/** In yuan, at this moment. What was asked before keeps its price. */
export const priceOf = (database: Database, tokens: Tokens) =>
  costOfTokens(tokens, new Date(), readPricingRules(database))

/** What a point is worth. How many an answer takes does not depend on it. */
export const readRate = (database: Database) =>
  readSetting<AIRateConfig>(database, RATE) ?? {
    points_per_cny: AI_BASE_POINTS_PER_CNY,
    profit_margin_pct: 0,
  }

export const keepRate = (database: Database, { points_per_cny, profit_margin_pct }: AIRateConfig) =>
  keepSetting(database, RATE, { points_per_cny, profit_margin_pct })
