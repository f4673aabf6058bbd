import type { AiChatCard, SentenceDraft } from '@/protocol/assistant'

/** Words and, with some, a card. */
export type Answer = { content: string } & (AiChatCard | { card_type?: undefined; card_data?: undefined })

/** The records that an answer offers to book. */
export function draftsIn({ card_type, card_data }: Answer): SentenceDraft[] | undefined {
  if (card_type === 'TRANSACTION_DRAFT') return [card_data]
  if (card_type === 'TRANSACTION_DRAFTS') return card_data.drafts
}
