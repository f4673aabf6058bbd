import { ask } from '../requests/ask'

/** What is left of the points that a model's answers cost. */
export const fetchAiQuota = () => ask('GET /api/v1/ai/quota', {}, '')

/** What the assistant suggests to say about a book. Each `variant` is another set. */
export const fetchAiPrompts = (bookId: string, variant = 0) =>
  ask('GET /api/v1/ai/prompts', { query: { variant, book_id: bookId || undefined } }, '')
