import { AiPromptChoice, AiPromptsQuestion, type AiAssistantSettings } from '@/protocol/assistant'
import { requireMembership } from '../../books/require-book'
import { assertMay } from '../../books/rights'
import type { Household } from '../../household'
import { serve, type App } from '../../requests/serve'
import { chooseModel } from '../model/choose-model'
import { aiPointsOf } from '../points/points'
import { promptsInUse } from './household-prompts'
import { keepPersonalPrompt, readPersonalPrompt } from './personal-prompt'
import { suggestChips } from './quick-chips'
import { templateValues } from './template-values'

/** What each person has of the assistant, whatever book is open. */
export function promptRoutes(app: App, household: Household) {
  const { database } = household

  serve(app, 'GET /api/v1/ai/quota', {}, ({ user }) => ({ balance_points: aiPointsOf(database, user.id) }))

  serve(app, 'GET /api/v1/ai/prompts', { asks: AiPromptsQuestion }, ({ user, query }) => {
    const book = query.book_id ? requireMembership(database, user.id, query.book_id) : undefined
    if (book) assertMay(book, 'view')
    const { quick_chips } = promptsInUse(database)
    return { quick_chips: suggestChips(quick_chips, templateValues(database, book), query.variant ?? 0) }
  })

  serve(app, 'GET /api/v1/ai/assistant-settings', {}, ({ user }) => settingsOf(user.id))

  serve(app, 'PUT /api/v1/ai/assistant-settings', { takes: AiPromptChoice }, ({ user, body }) => {
    keepPersonalPrompt(database, user.id, body.custom_prompt)
    return settingsOf(user.id)
  })

  function settingsOf(userId: string): AiAssistantSettings {
    const custom_prompt = readPersonalPrompt(database, userId)
    const { lack } = chooseModel(household, 'insight_narration', userId)
    return {
      custom_prompt,
      default_prompt: promptsInUse(database).system_prompt,
      using_system_default: !custom_prompt,
      examples: [],
      has_model: lack !== 'MODEL',
      is_paused: lack === 'PAUSED',
    }
  }
}
