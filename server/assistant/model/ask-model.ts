/*
 * Puts retries, time limits and bookkeeping around a request to a model. `askModel` runs the
 * attempts, `askOnce` picks the protocol and turns whatever goes wrong into a model failure, and
 * `keepCall` writes a row for successes and failures alike. A request that succeeds at its third
 * attempt therefore leaves three rows, while the caller gets the `Call` of the last one only.
 */
import type { Database } from '../../database/database'
import { priceOf } from '../points/pricing'
import type { Task } from './choose-model'
import { complete, type Asking, type Completion } from './complete'
import { completeMessage } from './complete-message'
import { asModelFailure } from './model-failure'

/** What a model was asked, as far as it is counted. */
export interface Call {
  id: number
  input_tokens: number
  output_tokens: number
  cost_cny: number
}

/**
 * Asks a model, as often as its route allows. Whatever comes of it, operators find each call with its cost, and none of its
 * words.
 */
export async function askModel(
  database: Database,
  task: Task,
  asking: Asking,
): Promise<Completion & { call: Call }> {
  const { timeoutMs, attempts = 1 } = task.model
  for (let attempt = 1; ; attempt++) {
    // Stands before each attempt and outside the `try`, so once models are blocked no further
    // attempt starts and the error is not retried.
    task.stopped.throwIfAborted()
    // The model's own timeout starts afresh with each attempt, while `asking.signal` spans them
    // all. That is why the `catch` may go on after the former but gives up after the latter.
    const ends = [asking.signal, task.stopped, ...(timeoutMs ? [AbortSignal.timeout(timeoutMs)] : [])]
    try {
      return await askOnce(database, task, { ...asking, signal: AbortSignal.any(ends) })
    } catch (error) {
      if (attempt >= attempts || asking.signal.aborted) throw error
    }
  }
}

async function askOnce(database: Database, task: Task, asking: Asking) {
  const begin = Date.now()
  try {
    const completion = await (task.model.speaksMessages ? completeMessage : complete)(task.model, asking)
    return { ...completion, call: keepCall(database, task, begin, completion) }
  } catch (error) {
    const failure = asModelFailure(error)
    // A failed call is kept with zero tokens, as no completion came back to count from.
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
  const cost_cny = priceOf(database, { input_tokens, output_tokens })
  const { id } = database.get<{ id: number }>(
    `INSERT INTO ai_calls (user_id, capability, provider_id, model, input_tokens, output_tokens, cost_cny, latency_ms,
       status, error_family, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING id`,
    userId,
    capability,
    model.provider ?? null,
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
