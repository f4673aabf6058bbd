/** A service that answers, and the model that it is asked for. */
export interface Model {
  /** The root address, such as `http://127.0.0.1:11434/v1`. */
  url: string
  name: string
  key?: string
  /** Whether it takes messages made of blocks. All others speak the OpenAI protocol. */
  speaksMessages?: boolean
  /** How long one call may take. */
  timeoutMs?: number
  /** How often it is asked until there is an answer. */
  attempts?: number
  /** The row of the operators to which it belongs; none for the model with which the server was started. */
  provider?: string
}

/** Reads what the household has written into its settings. */
export function readModel(url: string, name: string, key: string): Model | undefined {
  if (!url && !name) return undefined
  if (!URL.canParse(url) || !/^https?:/.test(url)) throw new Error('HEHE_AI_URL 不是完整的网址')
  if (!name) throw new Error('请用 HEHE_AI_MODEL 写明要用的模型')
  return { url: url.replace(/\/+$/, ''), name, key }
}
