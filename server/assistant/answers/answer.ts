import type { AiChatCard } from '@/protocol/assistant'

/** Words and, with some, a card. */
export type Answer = { content: string } & (AiChatCard | { card_type?: undefined; card_data?: undefined })
