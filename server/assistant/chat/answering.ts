import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { AiChatMessage } from '@/protocol/assistant'
import type { Membership } from '../../books/books'
import type { Database } from '../../database/database'
import { answerByRules } from '../answers/answer-by-rules'
import { keepAnswer, type ChatQuestion } from './conversation'

/** An answer that is being written, and whoever listens to it. */
export interface Writing {
  /** `preview` tells the whole answer as far as it is written. */
  events: EventEmitter<{ preview: [string] }>
  answer: Promise<AiChatMessage>
}

/** Answers each question once, however often it is asked meanwhile, and whether or not anybody still listens. */
export function createAnswering(database: Database) {
  const atWork = new Map<string, Writing>()

  return (book: Membership, question: ChatQuestion): Writing => {
    const events: Writing['events'] = new EventEmitter()
    if (question.answer) return { events, answer: Promise.resolve(question.answer) }

    const name = `${question.conversation_id} ${question.message_id}`
    const begun = atWork.get(name)
    if (begun) return begun
    const answer = write(book, question).finally(() => atWork.delete(name))
    const writing = { events, answer }
    atWork.set(name, writing)
    return writing
  }

  async function write(book: Membership, question: ChatQuestion): Promise<AiChatMessage> {
    const answer = await answerByRules(database, book, question.content)
    const message: AiChatMessage = {
      id: randomUUID(),
      role: 'assistant',
      created_at: new Date().toISOString(),
      ...answer,
    }
    keepAnswer(database, question, message)
    return message
  }
}
