import type { SentenceDraft } from '@/protocol/assistant'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'
import { findAnswered, findConversation, isReplaced, keepAnswer, REPLACED } from './conversation'

// A card with several drafts leads to a review, and from there they are booked together. Like any card, it is booked once.

/** The answer with the card. Whoever has cleared the conversation meanwhile has none. */
export const findDraftList = (database: Database, book: Membership, answerId: string) =>
  find(database, book, answerId)?.answer

/** From now on the card shows what was booked, which may be less than was understood. */
export function closeDraftList(
  database: Database,
  book: Membership,
  answerId: string,
  drafts: SentenceDraft[],
) {
  const found = find(database, book, answerId)
  if (!found) return
  const { question, answer } = found
  const card_data = { ...answer.card_data, drafts }
  keepAnswer(database, question, { ...answer, card_data, card_status: 'COMMITTED' })
}

function find(database: Database, book: Membership, answerId: string) {
  const conversation = findConversation(database, book)
  const question = conversation && findAnswered(database, conversation, answerId)
  if (!question || question.answer?.card_type !== 'TRANSACTION_DRAFTS') return undefined
  if (question.answer.card_status === 'COMMITTED') throw new Refusal(409, '这几笔已经记入账本了')
  if (isReplaced(database, conversation, answerId)) throw new Refusal(409, REPLACED)
  return { question, answer: question.answer }
}
