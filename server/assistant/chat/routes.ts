import {
  AiChatCommit,
  AiChatRequest,
  ChatHistoryQuestion,
  type AiChatMessage,
  type AiChatSession,
} from '@/protocol/assistant'
import type { Database } from '../../database/database'
import { asks, names, needs, takes, type App } from '../../requests/routes'
import type { Model } from '../model/choose-model'
import { aiPointsOf } from '../points/points'
import { createAnswering } from './answering'
import { commitCard } from './commit-card'
import { findConversation, keepQuestion, listMessages } from './conversation'
import { streamAnswer } from './event-stream'
import { ageMessages, clearConversation } from './forget'

export function chatRoutes(app: App, database: Database, model?: Model) {
  const answer = createAnswering(database, model)
  ageMessages(app, database)

  app.get('/api/v1/ai/chat/sessions', ({ book }): AiChatSession[] => {
    const id = findConversation(database, book)
    return id ? [{ id, book_id: book.id }] : []
  })

  app.get('/api/v1/ai/chat/messages', asks(ChatHistoryQuestion), ({ book, query }): AiChatMessage[] => {
    const conversation = findConversation(database, book, query.session_id)
    return conversation ? listMessages(database, conversation) : []
  })

  app.post('/api/v1/ai/chat/stream', takes(AiChatRequest), ({ book, body }, reply) => {
    const question = keepQuestion(database, book, body)
    const stream = streamAnswer(answer(book, question), (message) => ({
      ...message,
      session_id: question.conversation_id,
      balance_points: aiPointsOf(database, book.user_id),
    }))
    // Proxies may keep short replies back until they are whole.
    return reply.type('text/event-stream').header('x-accel-buffering', 'no').send(stream)
  })

  app.post('/api/v1/ai/chat/commit-card', needs('add', takes(AiChatCommit)), ({ book, body }) => {
    return commitCard(database, book, body.message_id)
  })

  app.delete('/api/v1/ai/chat/sessions/:id/clear', names('id'), ({ book, params }) => {
    const conversation = findConversation(database, book, params.id)
    if (conversation) clearConversation(database, conversation)
    return {}
  })
}
