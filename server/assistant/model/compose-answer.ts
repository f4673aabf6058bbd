import type { Answer } from '../figures/answer'
import { answerByRules } from '../answers/answer-by-rules'
import { isQuestion, readWish } from '../answers/read-question'
import type { Asked } from '../figures/asked'
import { draftRecords } from '../reading/draft-records'
import { amountsSaid } from '../reading/amounts-said'
import { plainText } from '../reading/plain-text'
import type { ModelMessage } from './complete'
import { foreignAmounts } from './foreign-amounts'
import { ModelFailure } from './model-failure'

/** What a function has told. */
export interface Found {
  tool: string
  answer: Answer
}

/** The name of the function that drafts records. */
export const DRAFTS = 'draft_records'

/** Makes an answer of a model's words and of what the functions found, as far as it did its work. */
export async function composeAnswer(
  asked: Asked,
  words: string,
  found: Found[],
  messages: ModelMessage[],
): Promise<Answer> {
  const draft = findDraft(found)
  if (draft) return completeDraft(asked, draft)
  if (!words.trim()) throw new ModelFailure('SILENT')

  // It may say that it has written something down, and there is nothing to confirm.
  if (!found.some(({ tool }) => tool === DRAFTS) && (await tellsRecord(asked))) {
    throw new ModelFailure('NO_DRAFT')
  }

  const wish = readWish(plainText(asked.message))
  const foreign = wish === 'TEMPLATE' || wish === 'HELP' ? [] : foreignAmounts(words, messages)
  if (foreign.length && wish && !found.length) throw new ModelFailure('INVENTED')
  const remark = foreign.length ? `\n\n${foreign.join('、')} 由 AI 推算，不是账本里的数字。` : ''
  return { ...chooseCard(found), content: words.trim() + remark }
}

async function tellsRecord(asked: Asked): Promise<boolean> {
  const { message, today } = asked
  if (isQuestion(plainText(message)) || !amountsSaid(message, today).length) return false
  return isDraft(await answerByRules(asked))
}

/** What was drafted, where nothing else was wanted. It speaks for itself, and says what to look at before it is booked. */
export function findDraft(found: Found[]): Answer | undefined {
  return found.every(({ tool }) => tool === DRAFTS) ? lastDraft(found) : undefined
}

/** A model may pass over some of what was said. */
function completeDraft(asked: Asked, draft: Answer): Answer {
  const byRules = draftRecords(asked)
  return byRules.card_type && countDrafts(byRules) > countDrafts(draft) ? byRules : draft
}

export const countDrafts = ({ card_type, card_data }: Answer) =>
  card_type === 'TRANSACTION_DRAFTS' ? card_data.drafts.length : 1

/** What waits to be booked comes first. Of several other cards none would be the right one. */
function chooseCard(found: Found[]): Answer | undefined {
  const cards = found.map(({ answer }) => answer).filter(({ card_type }) => card_type)
  return lastDraft(found) ?? (cards.length === 1 ? cards[0] : undefined)
}

const isDraft = ({ card_type }: Answer) =>
  card_type === 'TRANSACTION_DRAFT' || card_type === 'TRANSACTION_DRAFTS'

const lastDraft = (found: Found[]) => found.filter(({ answer }) => isDraft(answer)).at(-1)?.answer
