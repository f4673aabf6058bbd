import { costOfTokens } from '@/ledger/assistant/pricing'
import type { Database } from '../../database/database'
import type { Task } from './choose-model'
import { complete, type Asking, type Completion } from './complete'
import { asModelFailure } from './model-failure'

/** What a model was asked, as far as it is counted. */
export interface Call {
  id: number
  input_tokens: number
  output_tokens: number
  cost_cny: number
}

/** Asks a model once. Whatever comes of it, operators find the call with its cost, and none of its words. */
export async function askModel(
  database: Database,
  task: Task,
  asking: Asking,
): Promise<Completion & { call: Call }> {
  const begin = Date.now()
  try {
    const completion = await complete(task.model, asking)
    return { ...completion, call: keepCall(database, task, begin, completion) }
  } catch (error) {
    const failure = asModelFailure(error)
    keepCall(database, task, begin, { input_tokens: 0, output_tokens: 0 }, failure.family)
    throw failure
  }
}

function keepCall(
  database: Database,
  { model, capability, userId }: Task,
  begin: number,
  { input_tokens, output_tokens }: Pick<Completion, 'input_tokens' | 'output_tokens'>,
  error_family: string | null = null,
): Call {
  const cost_cny = costOfTokens({ input_tokens, output_tokens })
  const { id } = database.get<{ id: number }>(
    `INSERT INTO ai_calls (user_id, capability, model, input_tokens, output_tokens, cost_cny, latency_ms, status, error_family,
       created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING id`,
    userId,
    capability,
    model.name,
    input_tokens,
    output_tokens,
    cost_cny,
    Date.now() - begin,
    error_family ? 'FAILED' : 'SUCCESS',
    error_family,
    new Date(begin).toISOString(),
  )!
  return { id, input_tokens, output_tokens, cost_cny }
}
