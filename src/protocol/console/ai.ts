/*
 * Describes what the console and the server tell each other about models: services and their keys,
 * routes, the switch that blocks them, usage, prices and prompts. A request is a schema, with its
 * type derived through Static, while answers are plain interfaces that check nothing at run time.
 * Where an answer repeats a request it is derived from it, so a change to FIELDS or Route also
 * reaches AIProviderConfig or AIRouteConfig.
 */
import { Type, type Static } from 'typebox'
import { ROUTED_CAPABILITIES, type RoutedCapability } from '@/ledger/assistant/capabilities'
import type { AIPricingRules } from '@/ledger/assistant/pricing'
import type { AIQuickChip } from '@/ledger/assistant/prompt-suggestions'

// The models of a household, what they are asked for, and what that costs.

/** How a service is spoken with. */
export const PROVIDER_TYPES = ['openai_compatible', 'anthropic', 'deepseek', 'qwen', 'ollama'] as const
/**
 * Follows from the list above, so an adapter added there reaches both this union and the Enum in
 * FIELDS.
 */
export type ProviderType = (typeof PROVIDER_TYPES)[number]

/**
 * The pattern has no anchors, so a single character other than white space is enough: " a" passes
 * and "  " fails. Spaces still count towards maxLength.
 */
const text = (otherwise: string, maxLength = 200) => Type.String({ pattern: '\\S', maxLength, otherwise })

const FIELDS = {
  name: text('请填写 200 字以内的 Provider 名称'),
  provider_type: Type.Enum([...PROVIDER_TYPES], { otherwise: '协议适配器类型无效' }),
  base_url: Type.String({
    pattern: '^https?://[^/?#@\\s]+(/[^?#\\s]*)?$',
    maxLength: 1000,
    otherwise: '端点地址要以 http:// 或 https:// 开头，也不能带账号或参数',
  }),
  /** Without one, the service knows its model by the name. */
  model: Type.String({ maxLength: 200, otherwise: '模型名称最多 200 字' }),
  capabilities: Type.Array(Type.Enum([...ROUTED_CAPABILITIES]), { otherwise: '能力列表无效' }),
  enabled: Type.Boolean(),
}
const api_key = text('请填写 API Key', 4000)

export type NewAIProvider = Static<typeof NewAIProvider>
export const NewAIProvider = Type.Object({ ...FIELDS, api_key })

/**
 * Any field may be left out, but one that is sent still has to keep its rule: an empty name fails.
 * The key isn't among them; NewAIKey carries it alone.
 */
export type AIProviderPatch = Static<typeof AIProviderPatch>
export const AIProviderPatch = Type.Partial(Type.Object(FIELDS))

export type NewAIKey = Static<typeof NewAIKey>
export const NewAIKey = Type.Object({ api_key })

/** Its key is told to nobody. */
export interface AIProviderConfig extends Omit<NewAIProvider, 'api_key'> {
  id: string
  key_version: number
}

export type AIProviderTest = Static<typeof AIProviderTest>
export const AIProviderTest = Type.Object({ capability: Type.Optional(Type.Enum([...ROUTED_CAPABILITIES])) })

export interface AIProviderTested {
  ok: boolean
  latency_ms: number
  message: string
  code?: string
}

type Route = Static<typeof Route>
const Route = Type.Object({
  provider_id: text('请选择关联 Provider'),
  model: text('请输入模型标识'),
  /** The lowest comes first. */
  priority: Type.Integer({
    minimum: Number.MIN_SAFE_INTEGER,
    maximum: Number.MAX_SAFE_INTEGER,
    otherwise: '优先级要是整数',
  }),
  timeout_ms: Type.Integer({ minimum: 1, maximum: 600_000, otherwise: '超时要在 1 到 600000 毫秒之间' }),
  max_attempts: Type.Integer({ minimum: 1, maximum: 5, otherwise: '尝试次数要在 1 到 5 之间' }),
})

/**
 * An empty list passes, and nothing here compares the entries, so two routes of equal priority
 * pass as well.
 */
export type AIRoutes = Static<typeof AIRoutes>
export const AIRoutes = Type.Object({ routes: Type.Array(Route, { maxItems: 10 }) })

/**
 * The body of AIRoutes names no capability, so a sender has to say elsewhere which one is meant.
 * Here each route carries its own.
 */
export interface AIRouteConfig extends Route {
  capability: RoutedCapability
}

/**
 * Mind the direction: `enabled: true` blocks models. A capability can only be null or left out, so
 * naming one fails instead of seeming to block just that one.
 */
export type AIKillSwitch = Static<typeof AIKillSwitch>
export const AIKillSwitch = Type.Object({
  /** Whether nobody may ask a model. */
  enabled: Type.Boolean(),
  /** There is one switch for all that models do. */
  capability: Type.Optional(Type.Null()),
})

/** What one provider did over the last 30 days, and how it ended. */
export interface AIUsageRow {
  /** None for the model with which the server was started. */
  provider_id: string | null
  status: string
  calls: number
  total_tokens: number
  input_tokens: number
  output_tokens: number
  avg_latency_ms: number
}

/**
 * An empty question is valid. The schema sets no range for the page numbers, so whoever answers
 * has to settle the limits.
 */
export type AIAuditQuestion = Static<typeof AIAuditQuestion>
export const AIAuditQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
  keyword: Type.Optional(Type.String()),
  capability: Type.Optional(Type.String()),
  status: Type.Optional(Type.Enum(['SUCCESS', 'FAILED'], { otherwise: '调用状态无效' })),
  start_date: Type.Optional(Type.String()),
  end_date: Type.Optional(Type.String()),
})

/**
 * The page number isn't repeated here, so the caller has to remember which one it asked for.
 */
export interface AIAuditPage {
  is_masked: boolean
  items: AIAuditLogRow[]
  total: number
  total_pages: number
  summary: AIAuditSummary
}

export interface AIAuditLogRow {
  id: number
  created_at: string
  /** Empty for what the server asked for itself, like the two after it. */
  username: string
  nickname: string
  user_role: string
  capability: string
  model: string
  provider_name: string | null
  provider_id: string | null
  total_tokens: number
  input_tokens: number
  output_tokens: number
  latency_ms: number
  status: string
  error_family: string | null
}

export interface AIAuditSummary {
  total_calls: number
  total_tokens: number
  avg_latency_ms: number
  /** In percent. */
  success_rate: number
  distinct_users: number
}

/** What a point for the assistant is worth. */
export type AIRateConfig = Static<typeof AIRateConfig>
export const AIRateConfig = Type.Object({
  points_per_cny: Type.Integer({ minimum: 1, otherwise: '每元对应点数不能小于 1 点' }),
  profit_margin_pct: Type.Number({ otherwise: '毛利加成比例要是数字' }),
})

/** Sums in yuan. */
export interface AIStatsReport extends AIRateConfig {
  /** Whether models are blocked. */
  kill_switch: boolean
  total_consumed_points: number
  revenue_cny: number
  total_prompt_tokens: number
  total_completion_tokens: number
  total_calls: number
  cost_cny: number
  profit_cny: number
  /** The newest first. */
  recent_logs: AITokenLogEntry[]
}

export interface AITokenLogEntry {
  id: number
  model: string
  capability: string
  input_tokens: number
  output_tokens: number
  points_deducted: number
  cost_cny: number
  created_at: string
}

/**
 * Shared by the six prices below. Zero passes, so a model that costs nothing can be entered.
 */
const price = Type.Number({ minimum: 0, otherwise: '单价要是不小于 0 的数字' })

export const AIPricing = Type.Object({
  model_name: text('模型名称无效'),
  offpeak_input_hit: price,
  peak_input_hit: price,
  offpeak_input_miss: price,
  peak_input_miss: price,
  offpeak_output: price,
  peak_output: price,
  cache_hit_ratio: Type.Number({ minimum: 0, maximum: 1, otherwise: '缓存命中率要在 0 到 1 之间' }),
})

export interface AIPricingRulesReport {
  rules: AIPricingRules
  is_offpeak: boolean
}

const CHIP = '每个快捷词都要有 icon、label 和 prompt 三项文字'
/**
 * Binds the one message, so whichever of the three texts is wrong, the person reads the same
 * sentence.
 */
const chipText = (maxLength: number) => text(CHIP, maxLength)

/**
 * An empty list of chips is valid and differs from leaving the field out. The prompt may be empty,
 * too, but the texts of a chip may not.
 */
export type AIPromptChange = Static<typeof AIPromptChange>
export const AIPromptChange = Type.Object({
  system_prompt: Type.String({ maxLength: 2000, otherwise: '系统提示词最多 2000 字' }),
  /** Without them, those before stay. */
  quick_chips: Type.Optional(
    Type.Array(
      Type.Object({ icon: chipText(50), label: chipText(200), prompt: chipText(2000) }, { otherwise: CHIP }),
      {
        maxItems: 12,
        otherwise: '快捷词最多 12 项',
      },
    ),
  ),
})

export interface AIPromptConfig {
  system_prompt: string
  quick_chips: AIQuickChip[]
}
