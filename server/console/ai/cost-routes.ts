/*
 * Registers the operator's routes for the switch over all models, the usage figures, the rate of
 * points, the token prices and the prompts. A route that changes something hands its body to the
 * function that keeps it and then writes a log line, both inside one database transaction. The
 * routes that only read answer straight from their helpers, with neither transaction nor log line.
 */
import { isOffPeak } from '@/ledger/assistant/pricing'
import { AIKillSwitch, AIPricing, AIPromptChange, AIRateConfig } from '@/protocol/console/ai'
import { keepPricingRules, keepRate, readPricingRules } from '../../assistant/points/pricing'
import { keepPrompts, readPrompts } from '../../assistant/prompts/household-prompts'
import type { Household } from '../../household'
import { serve, type App } from '../../requests/serve'
import { readStats } from './read-stats'

/** The switch that stops all models, what they cost, and what they are told. */
export function costRoutes(app: App, household: Household) {
  const { database, killSwitch, log } = household

  serve(app, 'POST /api/v1/admin/ai/kill-switch', { needs: 'operator', takes: AIKillSwitch }, (request) =>
    database.transaction(() => {
      // One route serves both ways: true stops the models, false brings them back, and the log
      // line follows the same value.
      const { enabled } = request.body
      killSwitch.turn(enabled)
      log(request, enabled ? '熔断了全部 AI 模型' : '恢复了 AI 模型')
      return { status: 'ok' }
    }),
  )

  serve(app, 'GET /api/v1/admin/ai/stats', { needs: 'operator' }, () => readStats(household))

  serve(app, 'POST /api/v1/admin/ai/rate-config', { needs: 'operator', takes: AIRateConfig }, (request) =>
    database.transaction(() => {
      keepRate(database, request.body)
      const { points_per_cny, profit_margin_pct } = request.body
      log(request, `把 AI 点数汇率改为 1 元 ${points_per_cny} 点（毛利 ${profit_margin_pct}%）`)
      return { status: 'ok' }
    }),
  )

  // Whether it is off-peak is worked out anew for each request and is not part of the rules that
  // are kept.
  serve(app, 'GET /api/v1/admin/ai/pricing-rules', { needs: 'operator' }, () => ({
    rules: readPricingRules(database),
    is_offpeak: isOffPeak(),
  }))

  serve(app, 'POST /api/v1/admin/ai/pricing-rules', { needs: 'operator', takes: AIPricing }, (request) =>
    database.transaction(() => {
      keepPricingRules(database, request.body)
      log(request, '修改了 AI Token 单价')
      return { status: 'ok' }
    }),
  )

  serve(app, 'GET /api/v1/admin/ai/prompts', { needs: 'operator' }, () => readPrompts(database))

  // The limit is 131,072 bytes. Thirteen texts of 2,000 characters make 26,000 characters; at
  // three bytes for a Chinese character in UTF-8 that is 78,000 bytes, which leaves room for the
  // JSON around them.
  serve(
    app,
    'POST /api/v1/admin/ai/prompts',
    // A prompt and 12 questions of 2,000 characters each.
    { needs: 'operator', takes: AIPromptChange, bodyLimit: 2 ** 17 },
    (request) =>
      database.transaction(() => {
        keepPrompts(database, request.body)
        log(request, '修改了 AI 提示词')
        return { status: 'ok' }
      }),
  )
}
