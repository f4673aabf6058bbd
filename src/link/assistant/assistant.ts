import type { AiPrompts, AiPromptsQuestion, AiQuota } from '@/protocol/assistant'
import { withQuery } from '../requests/addresses'
import { PATIENCE } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

/** What is left of the points that a model's answers cost. */
export const fetchAiQuota = () => answerOrNothing<AiQuota>('/api/v1/ai/quota')

/** What the assistant suggests to say about a book. Each `variant` is another set. */
export const fetchAiPrompts = (bookId: string, variant = 0) =>
  answerOrNothing<AiPrompts>(
    withQuery<AiPromptsQuestion>('/api/v1/ai/prompts', { variant, book_id: bookId || undefined }),
  )

async function answerOrNothing<Answer>(path: string): Promise<Answer | null> {
  const reply = await apiFetch(path, { signal: AbortSignal.timeout(PATIENCE) })
  return reply.ok ? reply.json() : null
}
