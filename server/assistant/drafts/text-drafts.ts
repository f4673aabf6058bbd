import { formatLocalDate } from '@/ledger/calendar'
import { Failure } from '@/base/failure'
import type { AiTextDraft, TextDraftRequest } from '@/protocol/ai-drafts'
import { requireMembership } from '../../books/require-book'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'
import { draftsIn } from '../figures/answer'
import { findDraftList } from '../chat/draft-list'
import { readSurroundings } from '../reading/draft-records'
import { draftByModel } from '../model/answer-by-model'
import { chooseModel, lackOf, type Models } from '../model/choose-model'
import { reportFailure } from '../model/model-failure'
import { chargeAnswer } from '../points/points'
import { readSentence } from '../reading/read-sentence'
import { addDraft, findRequested, latestJob, type Draft } from './drafts'
import type { Jobs, Worker } from './jobs'
import { itemOf } from './text-items'

type Wish = Pick<TextDraftRequest, 'text' | 'execution_mode' | 'answer_id'>
/** With the day on which it was asked: a job may be done on a later one. */
type Request = Wish & { today: string }
type Result = NonNullable<AiTextDraft['result']>
export type TextDraft = Draft<Request, Result>

const LACKS = {
  FAILED: 'AI 模型这次没有解析成功，请重试，或改用规则解析',
  PAUSED: 'AI 已由管理员暂停，请改用规则解析',
  MODEL: '这台服务器没有接入 AI 模型，请改用规则解析',
  POINTS: 'AI 点数已用完，请改用规则解析',
}

/** Understands a sentence: by rules at once, or by a model, which takes a while. The same key leads to the same draft. */
export function requestTextDraft(
  { models, jobs }: { models: Models; jobs: Jobs },
  book: Membership,
  { text, execution_mode = 'auto', answer_id }: Wish,
  key: string,
): AiTextDraft {
  const { database } = models
  const request = { text: text.trim(), execution_mode, answer_id, today: formatLocalDate() }
  const former = findRequested<Request, Result>(database, book, 'text', key)
  if (former) return describeTextDraft(database, former)

  const drafted = answer_id ? draftsOfChat(database, book, answer_id) : undefined
  const choice = chooseModel(models, 'transaction_text_parse', book.user_id)
  if (!drafted && execution_mode === 'cloud' && choice.lack) throw new Refusal(422, LACKS[choice.lack])
  const isForModel = !drafted && Boolean(choice.task) && execution_mode !== 'rules'
  const result = drafted ?? (isForModel ? null : readByRules(database, book, request))
  const draft = database.transaction(() => {
    const added = addDraft<Request, Result>(database, book, 'text', { key, request, result })
    if (isForModel) jobs.start(added.id)
    return added
  })
  return describeTextDraft(database, draft)
}

export function describeTextDraft(database: Database, { id, version, result }: TextDraft): AiTextDraft {
  return {
    draft_group_id: id,
    version,
    state: 'SUCCEEDED',
    ...latestJob(database, id),
    ...(result && { result }),
  }
}

/** Lets a model read a sentence. Unless nothing but a model was asked for, the rules help out. */
export const textWorker =
  (models: Models): Worker =>
  async ({ user_id, book_id, request }: TextDraft) => {
    const { database } = models
    const book = requireMembership(database, user_id, book_id)
    const { text: message, execution_mode, today } = request
    const choice = chooseModel(models, 'transaction_text_parse', user_id)
    const asked = { database, book, message, today }
    const read = choice.task && (await draftByModel(asked, choice.task).catch(reportFailure))
    const drafts = read && draftsIn(read.answer)
    if (drafts) {
      return {
        result: { source: 'CLOUD_AI', items: drafts.map(itemOf) } satisfies Result,
        settle: () => chargeAnswer(database, user_id, read.calls, 'AI 解析记账文本'),
      }
    }
    if (execution_mode === 'cloud') throw new Failure(LACKS[lackOf(choice)])
    return { result: readByRules(database, book, request) }
  }

function draftsOfChat(database: Database, book: Membership, answerId: string): Result | undefined {
  const answer = findDraftList(database, book, answerId)
  if (!answer) return undefined
  const source = answer.tokens_prompt ? 'CLOUD_AI' : 'RULE_FALLBACK'
  return { source, items: answer.card_data.drafts.map(itemOf) }
}

function readByRules(database: Database, book: Membership, { text, today }: Request): Result {
  const { drafts, question } = readSentence(text, readSurroundings({ database, book, today }))
  if (!drafts) throw new Refusal(422, question)
  return { source: 'RULE_FALLBACK', items: drafts.map(itemOf) }
}
