import { formatChinaTime } from '../calendar'

/** What a model's work costs, in yuan for a million tokens. By night (UTC+8) it is cheaper. */
export interface AIPricingRules {
  model_name: string
  offpeak_input_hit: number
  peak_input_hit: number
  offpeak_input_miss: number
  peak_input_miss: number
  offpeak_output: number
  peak_output: number
  /** The share of what is sent that the model is expected to know already. */
  cache_hit_ratio: number
}

export const DEFAULT_AI_PRICING_RULES: AIPricingRules = {
  model_name: 'deepseek-flash',
  offpeak_input_hit: 0.02,
  peak_input_hit: 0.04,
  offpeak_input_miss: 1,
  peak_input_miss: 2,
  offpeak_output: 4,
  peak_output: 8,
  cache_hit_ratio: 0.5,
}

export const AI_BASE_POINTS_PER_CNY = 10_000

/** The profit over the price, in percent, when so many points are worth a yuan; nothing where there is none. */
export const marginOf = (points: number) =>
  points > 0 ? Math.round((AI_BASE_POINTS_PER_CNY / points - 1) * 1000) / 10 : undefined

/** The other way round. */
export const pointsAt = (margin: number) =>
  margin > -100 ? Math.round(AI_BASE_POINTS_PER_CNY / (1 + margin / 100)) : undefined

export interface Tokens {
  input_tokens: number
  output_tokens: number
}

export function isOffPeak(moment = new Date()): boolean {
  const time = formatChinaTime(moment)
  return time >= '00:30' && time < '08:30'
}

/** In yuan. */
export function costOfTokens(
  { input_tokens, output_tokens }: Tokens,
  moment = new Date(),
  rules = DEFAULT_AI_PRICING_RULES,
): number {
  const [hit, miss, output] = isOffPeak(moment)
    ? [rules.offpeak_input_hit, rules.offpeak_input_miss, rules.offpeak_output]
    : [rules.peak_input_hit, rules.peak_input_miss, rules.peak_output]
  const input = rules.cache_hit_ratio * hit + (1 - rules.cache_hit_ratio) * miss
  return (input_tokens * input + output_tokens * output) / 1_000_000
}

/** Begun points count whole; what the computer's fractions add is none. */
export const pointsForCost = (yuan: number, pointsPerYuan = AI_BASE_POINTS_PER_CNY) =>
  Math.ceil(Number((yuan * pointsPerYuan).toFixed(6)))
