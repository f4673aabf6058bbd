import type { AiChatMessage } from '@/protocol/assistant'

/** What an answer has cost. */
export function usageText({ points_deducted, tokens_prompt, tokens_completion = 0 }: AiChatMessage): string {
  const tokens = tokens_prompt ? ` · ${tokens_prompt + tokens_completion} tokens` : ''
  return `⚡ 消耗 ${points_deducted} 点数${tokens}`
}
