/*
 * Adds up the rows of ai_calls into one report and puts beside them the current rate, the state of
 * the kill switch and the latest calls. Revenue is worked out from the points at the rate of now,
 * so a new rate also changes what past calls seem to have earned.
 */
import { formatChinaMoment } from '@/ledger/calendar'
import type { AIStatsReport, AITokenLogEntry } from '@/protocol/console/ai'
import type { Models } from '../../assistant/model/choose-model'
import { readRate } from '../../assistant/points/pricing'

const LATEST = 20

type Sums = Pick<
  AIStatsReport,
  'total_consumed_points' | 'total_prompt_tokens' | 'total_completion_tokens' | 'total_calls' | 'cost_cny'
>

/** What models have done so far, and what came of it in yuan. */
export function readStats({ database, killSwitch }: Models): AIStatsReport {
  const rate = readRate(database)
  const sums = database.get<Sums>(
    `SELECT coalesce(sum(points_deducted), 0) AS total_consumed_points,
       coalesce(sum(input_tokens), 0) AS total_prompt_tokens,
       coalesce(sum(output_tokens), 0) AS total_completion_tokens,
       count(*) AS total_calls,
       coalesce(sum(cost_cny), 0) AS cost_cny
     FROM ai_calls`,
  )!
  // Only successes are listed, while the sums above take in calls of every status.
  const latest = database.all<AITokenLogEntry>(
    `SELECT id, model, capability, input_tokens, output_tokens, points_deducted, cost_cny, created_at
     FROM ai_calls WHERE status = 'SUCCESS' ORDER BY id DESC LIMIT ?`,
    LATEST,
  )
  // At 100 points a yuan, 1,000 points are 10 yuan; with a cost of 4 yuan the profit is 6.
  const revenue_cny = sums.total_consumed_points / rate.points_per_cny
  return {
    kill_switch: killSwitch.isOn(),
    ...rate,
    ...sums,
    revenue_cny,
    profit_cny: revenue_cny - sums.cost_cny,
    recent_logs: latest.map((call) => ({ ...call, created_at: formatChinaMoment(call.created_at) })),
  }
}
