import type { Database } from '../../database/database'
import { aiPointsOf } from '../points/points'

/** A service that speaks the OpenAI protocol, and the model that it is asked for. */
export interface Model {
  /** The root address, such as `http://127.0.0.1:11434/v1`. */
  url: string
  name: string
  key?: string
  /** How long everything may take that leads to one answer. */
  timeoutMs?: number
}

/** What models do for people, by the names under which operators see it. The chat is nothing special, and has none. */
export type Capability =
  | ''
  | 'transaction_text_parse'
  | 'receipt_vision'
  | 'bill_screenshot_vision'
  | 'insight_narration'
  | 'speech_to_text'
  | 'budget_ai_apply'

/** A model that may be asked, for whom and for what. */
export interface Task {
  model: Model
  capability: Capability
  userId: string
}

export type Choice = { task: Task; lack?: undefined } | { task?: undefined; lack: 'MODEL' | 'POINTS' }

/** Decides whether a model is asked, and which. Nobody else does. */
export function chooseModel(
  database: Database,
  model: Model | undefined,
  capability: Capability,
  userId: string,
): Choice {
  if (!model) return { lack: 'MODEL' }
  if (aiPointsOf(database, userId) <= 0) return { lack: 'POINTS' }
  return { task: { model, capability, userId } }
}

/** Reads what the household has written into its settings. */
export function readModel(url: string, name: string, key: string): Model | undefined {
  if (!url && !name) return undefined
  if (!URL.canParse(url) || !/^https?:/.test(url)) throw new Error('HEHE_AI_URL 不是完整的网址')
  if (!name) throw new Error('请用 HEHE_AI_MODEL 写明要用的模型')
  return { url: url.replace(/\/+$/, ''), name, key }
}
