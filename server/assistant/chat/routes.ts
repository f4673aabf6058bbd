import { AiChatCommit, AiChatRequest, ChatHistoryQuestion } from '@/protocol/assistant'
import type { Household } from '../../household'
import { serve, type App } from '../../requests/serve'
import { aiPointsOf } from '../points/points'
import { createAnswering } from './answering'
import { commitCard } from './commit-card'
import { findConversation, keepQuestion, listMessages } from './conversation'
import { streamAnswer } from './event-stream'
import { ageMessages, clearConversation } from './forget'

export function chatRoutes(app: App, household: Household) {
  const { database } = household
  const answer = createAnswering(household)
  ageMessages(app, database)

  serve(app, 'GET /api/v1/ai/chat/sessions', { needs: 'view' }, ({ book }) => {
    const id = findConversation(database, book)
    return id ? [{ id, book_id: book.id }] : []
  })

  serve(
    app,
    'GET /api/v1/ai/chat/messages',
    { needs: 'view', asks: ChatHistoryQuestion },
    ({ book, query }) => {
      const conversation = findConversation(database, book, query.session_id)
      return conversation ? listMessages(database, conversation) : []
    },
  )

  serve(
    app,
    'POST /api/v1/ai/chat/stream',
    { needs: 'view', takes: AiChatRequest },
    ({ book, body }, reply) => {
      const question = keepQuestion(database, book, body)
      const stream = streamAnswer(answer(book, question), (message) => ({
        ...message,
        session_id: question.conversation_id,
        balance_points: aiPointsOf(database, book.user_id),
      }))
      // Proxies may keep short replies back until they are whole.
      return reply.type('text/event-stream').header('x-accel-buffering', 'no').send(stream)
    },
  )

  serve(app, 'POST /api/v1/ai/chat/commit-card', { needs: 'add', takes: AiChatCommit }, ({ book, body }) =>
    commitCard(database, book, body.message_id),
  )

  serve(app, 'DELETE /api/v1/ai/chat/sessions/:id/clear', { needs: 'view' }, ({ book, params }) => {
    const conversation = findConversation(database, book, params.id)
    if (conversation) clearConversation(database, conversation)
    return {}
  })
}
