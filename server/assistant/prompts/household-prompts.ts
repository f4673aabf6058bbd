import { DEFAULT_AI_QUICK_CHIPS, DEFAULT_AI_SYSTEM_PROMPT } from '@/ledger/assistant/default-prompts'
import type { AIPromptChange, AIPromptConfig } from '@/protocol/console/ai'
import type { Database } from '../../database/database'
import { keepSetting, readSetting } from '../../database/settings'

const NAME = 'ai_prompts'

/** How everybody is answered who has not said how, and what they are offered to ask. */
export const readPrompts = (database: Database) =>
  readSetting<AIPromptConfig>(database, NAME) ?? {
    system_prompt: DEFAULT_AI_SYSTEM_PROMPT,
    quick_chips: DEFAULT_AI_QUICK_CHIPS,
  }

/** The same with the recommended texts wherever operators have left theirs empty. */
export function promptsInUse(database: Database): AIPromptConfig {
  const { system_prompt, quick_chips } = readPrompts(database)
  return {
    system_prompt: system_prompt || DEFAULT_AI_SYSTEM_PROMPT,
    quick_chips: quick_chips.length ? quick_chips : DEFAULT_AI_QUICK_CHIPS,
  }
}

export function keepPrompts(database: Database, { system_prompt, quick_chips }: AIPromptChange) {
  const chips = quick_chips?.map(({ icon, label, prompt }) => ({ icon, label, prompt }))
  keepSetting(database, NAME, {
    system_prompt: system_prompt.trim(),
    quick_chips: chips ?? readPrompts(database).quick_chips,
  })
}
