import type { Database } from '../../database/database'

/** How a person wants to be answered; empty where they leave it to the default. */
export const readPersonalPrompt = (database: Database, userId: string): string =>
  database.get<{ prompt: string }>('SELECT prompt FROM assistant_prompts WHERE user_id = ?', userId)
    ?.prompt ?? ''

export function keepPersonalPrompt(database: Database, userId: string, prompt: string) {
  database.run('INSERT OR REPLACE INTO assistant_prompts VALUES (?, ?)', userId, prompt.trim())
}
