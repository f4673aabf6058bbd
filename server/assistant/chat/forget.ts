import type { Database } from '../../database/database'
import type { App } from '../../requests/routes'

const KEPT_MS = 30 * 24 * 60 * 60_000
const HOUR_MS = 60 * 60_000

export function clearConversation(database: Database, conversation: string) {
  database.run('DELETE FROM chat_questions WHERE conversation_id = ?', conversation)
  database.eraseDeleted()
}

export function forgetOldMessages(database: Database) {
  const oldest = new Date(Date.now() - KEPT_MS).toISOString()
  database.run('DELETE FROM chat_questions WHERE asked_at < ?', oldest)
  database.eraseDeleted()
}

/** As long as the server runs, messages disappear when their time has come. */
export function ageMessages(app: App, database: Database) {
  const forget = () => forgetOldMessages(database)
  forget()
  const timer = setInterval(forget, HOUR_MS)
  timer.unref()
  app.addHook('onClose', async () => clearInterval(timer))
}
