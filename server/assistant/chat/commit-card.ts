import type { AiChatCommitted } from '@/protocol/assistant'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'
import { bookRecords } from '../../records/book-records'
import { Refusal } from '../../requests/refusal'
import { recordOf } from '../reading/compose-draft'
import { findAnswered, findConversation, isReplaced, keepAnswer, REPLACED } from './conversation'

/** Books the draft of an answer, once. Whoever asks again hears of the same record. */
export function commitCard(database: Database, book: Membership, answerId: string): AiChatCommitted {
  return database.transaction(() => {
    const conversation = findConversation(database, book)
    const question = conversation ? findAnswered(database, conversation, answerId) : undefined
    const answer = question?.answer
    if (answer?.card_type !== 'TRANSACTION_DRAFT') throw new Refusal(404, '这张卡片已不存在，请重新说一遍')
    if (answer.committed_transaction_id) return { transaction_id: answer.committed_transaction_id }
    if (isReplaced(database, conversation!, answerId)) throw new Refusal(409, REPLACED)

    const [transaction_id] = bookRecords(database, book, [recordOf(answer.card_data, 'AI_CHAT')])
    const committed = { card_status: 'COMMITTED', committed_transaction_id: transaction_id } as const
    keepAnswer(database, question!, { ...answer, ...committed })
    return { transaction_id: transaction_id! }
  })
}
