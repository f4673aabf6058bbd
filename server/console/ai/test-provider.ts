/*
 * Sends one tiny question to a provider and reports how it went and how long it took. While the
 * kill switch is on it answers at once and asks no model. A failed call is not thrown on but
 * returned as a code, with a text where REASONS has one.
 */
import type { AIProviderTested } from '@/protocol/console/ai'
import { PATIENCE_MS } from '../../assistant/model/answer-by-model'
import { askModel } from '../../assistant/model/ask-model'
import type { Models } from '../../assistant/model/choose-model'
import { asModelFailure } from '../../assistant/model/model-failure'
import { modelOf } from '../../assistant/model/providers'

const INCOMPLETE = '没有收到完整的回答，请核对端点地址和协议类型'

const REASONS: Record<string, string> = {
  STOPPED: 'AI 已熔断，恢复后才能测速',
  TIMEOUT: '太久没有回答',
  NETWORK: '连不上这个地址',
  BROKEN_OFF: INCOMPLETE,
  NONSENSE: INCOMPLETE,
  HTTP_401: '服务不接受这个密钥',
  HTTP_403: '服务不接受这个密钥',
  HTTP_404: '这个地址没有模型服务，或者没有这个模型',
  HTTP_429: '服务说请求太多，或者余额不足',
}

/** Asks a provider for a word or two, and tells how long that took. */
export async function testProvider(
  { database, killSwitch }: Models,
  providerId: string,
): Promise<AIProviderTested> {
  const model = modelOf(database, providerId)
  if (killSwitch.isOn()) return { ok: false, latency_ms: 0, code: 'STOPPED', message: REASONS.STOPPED! }
  const begin = Date.now()
  // The server asks for itself, so there is no user. The search of calls knows this capability by
  // name and leaves the caller blank.
  const task = { model, capability: 'connectivity_test', userId: null, stopped: killSwitch.signal() } as const
  try {
    await askModel(database, task, {
      messages: [{ role: 'user', content: '请只回答“好”。' }],
      tools: [],
      signal: AbortSignal.timeout(PATIENCE_MS),
    })
    return { ok: true, latency_ms: Date.now() - begin, message: '' }
  } catch (error) {
    const { family: code } = asModelFailure(error)
    // A code that REASONS lacks goes out with an empty message.
    return { ok: false, latency_ms: Date.now() - begin, code, message: REASONS[code] ?? '' }
  }
}
