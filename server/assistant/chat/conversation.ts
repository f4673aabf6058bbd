import { randomUUID } from 'node:crypto'
import type { AiChatMessage, AiChatRequest } from '@/protocol/assistant'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'

/** A message of a person, and what it was answered with. */
export interface ChatQuestion {
  position: number
  conversation_id: string
  message_id: string
  content: string
  asked_at: string
  answer: AiChatMessage | null
}

type Stored = Omit<ChatQuestion, 'answer'> & { answer: string | null }

const read = ({ answer, ...question }: Stored): ChatQuestion => ({
  ...question,
  answer: answer && JSON.parse(answer),
})

/** The conversation of a member with the assistant. It belongs to them alone. */
export function findConversation(database: Database, { id, user_id }: Membership, named = '') {
  const query = 'SELECT id FROM conversations WHERE user_id = ? AND book_id = ?'
  const conversation = database.get<{ id: string }>(query, user_id, id)?.id
  if (named && named !== conversation) throw new Refusal(404, '这段对话已不存在，请重新打开')
  return conversation
}

/** Keeps a message. One that was sent before stays as it was, with its answer. */
export function keepQuestion(database: Database, book: Membership, sent: AiChatRequest): ChatQuestion {
  return database.transaction(() => {
    const conversation = findConversation(database, book, sent.session_id) ?? begin(database, book)
    database.run(
      'INSERT OR IGNORE INTO chat_questions (conversation_id, message_id, content, asked_at) VALUES (?, ?, ?, ?)',
      conversation,
      sent.message_id,
      sent.content.trim(),
      new Date().toISOString(),
    )
    return findQuestion(database, conversation, sent.message_id)!
  })
}

function begin(database: Database, { id: bookId, user_id }: Membership): string {
  const id = randomUUID()
  database.run('INSERT INTO conversations (id, user_id, book_id) VALUES (?, ?, ?)', id, user_id, bookId)
  return id
}

function findQuestion(database: Database, conversation: string, messageId: string) {
  const query = 'SELECT * FROM chat_questions WHERE conversation_id = ? AND message_id = ?'
  const stored = database.get<Stored>(query, conversation, messageId)
  return stored && read(stored)
}

/** The question that led to an answer. */
export function findAnswered(database: Database, conversation: string, answerId: string) {
  const query = `SELECT * FROM chat_questions WHERE conversation_id = ? AND answer ->> 'id' = ?`
  const stored = database.get<Stored>(query, conversation, answerId)
  return stored && read(stored)
}

export const REPLACED = '这张卡片已经更正，请确认后面的那一张'

/** Whether a later answer has put the drafts of this one right. */
export function isReplaced(database: Database, conversation: string, answerId: string): boolean {
  const query = `SELECT 1 FROM chat_questions WHERE conversation_id = ? AND answer ->> 'replaces' = ?`
  return Boolean(database.get(query, conversation, answerId))
}

/** Keeps an answer, or what has become of it. */
export function keepAnswer(
  database: Database,
  { conversation_id, message_id }: ChatQuestion,
  answer: AiChatMessage,
) {
  if (!findQuestion(database, conversation_id, message_id)) {
    throw new Refusal(409, '对话刚刚被清空，请重新发送')
  }
  database.run(
    'UPDATE chat_questions SET answer = ? WHERE conversation_id = ? AND message_id = ?',
    JSON.stringify(answer),
    conversation_id,
    message_id,
  )
}

/** The answered questions that came right before another, in their order. */
export function listFormer(database: Database, { conversation_id, position }: ChatQuestion, count: number) {
  const query = `SELECT * FROM chat_questions WHERE conversation_id = ? AND position < ? AND answer IS NOT NULL
     ORDER BY position DESC LIMIT ?`
  return database.all<Stored>(query, conversation_id, position, count).map(read).reverse()
}

/** What was said, in its order. */
export function listMessages(database: Database, conversation: string): AiChatMessage[] {
  const query = 'SELECT * FROM chat_questions WHERE conversation_id = ? ORDER BY position'
  return database
    .all<Stored>(query, conversation)
    .map(read)
    .flatMap(({ message_id, content, asked_at, answer }) => [
      { id: message_id, role: 'user', content, created_at: asked_at },
      ...(answer ? [answer] : []),
    ])
}
