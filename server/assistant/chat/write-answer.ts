import { randomUUID } from 'node:crypto'
import { formatLocalDate } from '@/ledger/calendar'
import type { AiChatMessage } from '@/protocol/assistant'
import type { Membership } from '../../requests/membership'
import { answerByRules } from '../answers/answer-by-rules'
import type { Asked } from '../figures/asked'
import { answerByModel } from '../model/answer-by-model'
import { chooseModel, lackOf, type Models, type Task } from '../model/choose-model'
import type { Asking, ModelMessage } from '../model/complete'
import { reportFailure } from '../model/model-failure'
import { chargeAnswer } from '../points/points'
import { correctCard } from './correct-card'
import { keepAnswer, listFormer, type ChatQuestion } from './conversation'

/** How much of a conversation is needed to understand what follows from it. */
const FORMER_QUESTIONS = 3

/** What was said longer ago, a short question doesn't lean on. */
const LATELY_MS = 60 * 60_000

const REMARKS = {
  FAILED: '\n\nAI 模型这次没有答上来，以上由内置规则回答。',
  PAUSED: '\n\nAI 已由管理员暂停，以上由内置规则回答。',
  POINTS: '\n\nAI 点数已用完，以上由内置规则回答。',
  MODEL: '',
}

/** Answers a question, by a model if there is one and else by rules, and keeps the answer with what it has cost. */
export async function writeAnswer(
  models: Models,
  book: Membership,
  question: ChatQuestion,
  onText: Asking['onText'],
): Promise<AiChatMessage> {
  const { database } = models
  // After a stop of the server an answer may be written on a later day. `昨天` is the day before the question.
  const today = formatLocalDate(question.asked_at)
  const asked = { database, book, message: question.content, today }
  const choice = chooseModel(models, 'insight_narration', book.user_id)
  const before = listFormer(database, question, FORMER_QUESTIONS)
  const lately = before.filter(isShortlyBefore(question))
  const corrected = correctCard(asked, lately)
  const written = !corrected && choice.task ? await tryModel(asked, choice.task, before, onText) : undefined
  const said = lately.map(({ content }) => content)
  const remark = REMARKS[lackOf(choice)]
  const answer = corrected ?? written?.answer ?? (await answerByRules(asked, said))

  return database.transaction(() => {
    const message: AiChatMessage = {
      id: randomUUID(),
      role: 'assistant',
      created_at: new Date().toISOString(),
      ...answer,
      ...(written
        ? {
            points_deducted: chargeAnswer(database, book.user_id, written.calls, 'AI 助理的回答'),
            tokens_prompt: written.calls.reduce((sum, { input_tokens }) => sum + input_tokens, 0),
            tokens_completion: written.calls.reduce((sum, { output_tokens }) => sum + output_tokens, 0),
          }
        : { content: answer.content + (corrected ? '' : remark) }),
    }
    keepAnswer(database, question, message)
    return message
  })
}

const isShortlyBefore = (question: ChatQuestion) => (former: ChatQuestion) =>
  Date.parse(question.asked_at) - Date.parse(former.asked_at) < LATELY_MS

function tryModel(asked: Asked, task: Task, former: ChatQuestion[], onText: Asking['onText']) {
  const before = former.flatMap(({ content, answer }): ModelMessage[] => [
    { role: 'user', content },
    { role: 'assistant', content: answer!.content },
  ])
  return answerByModel(asked, task, { before, onText }).catch(reportFailure)
}
