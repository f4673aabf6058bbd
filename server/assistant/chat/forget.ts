import { DAY_MS } from '@/ledger/dates'
import type { Database } from '../../database/database'
import type { App } from '../../requests/serve'

const KEPT_MS = 30 * DAY_MS
const HOUR_MS = 60 * 60_000

/** With its messages go the drafts that were made of them elsewhere. */
export function clearConversation(database: Database, conversation: string) {
  database.transaction(() => {
    database.run(
      `DELETE FROM ai_drafts WHERE kind = 'text' AND (user_id, book_id, request ->> 'text') IN (
         SELECT user_id, book_id, content FROM conversations JOIN chat_questions ON conversation_id = conversations.id
         WHERE conversations.id = ?)`,
      conversation,
    )
    database.run('DELETE FROM chat_questions WHERE conversation_id = ?', conversation)
  })
  database.eraseDeleted()
}

export function forgetOldMessages(database: Database) {
  const oldest = new Date(Date.now() - KEPT_MS).toISOString()
  database.run('DELETE FROM chat_questions WHERE asked_at < ?', oldest)
  database.run('DELETE FROM ai_drafts WHERE created_at < ?', oldest)
  database.eraseDeleted()
}

/** As long as the server runs, messages disappear when their time has come. */
export function ageMessages(app: App, database: Database) {
  forgetOldMessages(database)
  const timer = setInterval(() => {
    try {
      forgetOldMessages(database)
    } catch (error) {
      // An hour later there may be room on the disk again. Nobody else would catch it, and the server would end.
      console.error('Old messages could not be deleted:', error)
    }
  }, HOUR_MS)
  timer.unref()
  app.addHook('onClose', async () => clearInterval(timer))
}
