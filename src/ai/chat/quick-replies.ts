import type { AiChatMessage } from '@/protocol/assistant'

/** An answer that asks for a decision. It names what one can choose in 【】. */
const ASKS = /需要您确认|请问您希望聚焦/

/** What the person can answer with a tap. */
export function quickRepliesFor({ content, card_data }: Pick<AiChatMessage, 'content' | 'card_data'>) {
  const suggested = card_data && 'suggested_replies' in card_data ? card_data.suggested_replies : undefined
  if (suggested?.length) return suggested
  if (!ASKS.test(content)) return []
  const replies = [...content.matchAll(/【(.+?)】/g)].flatMap(([, option]) => replyTo(option!) ?? [])
  return [...new Set(replies)]
}

function replyTo(option: string): string | undefined {
  if (option.includes('全历史累计')) return '请按全历史累计核算'
  const month = /\d{4}-\d{2}/.exec(option)?.[0]
  return month && `请聚焦 ${month} 核算`
}
