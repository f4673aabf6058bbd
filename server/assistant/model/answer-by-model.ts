import type { Answer } from '../answers/answer'
import type { Asked } from '../figures/asked'
import { callTool, TOOLS, type Tool } from '../figures/tools'
import { askModel, type Call } from './ask-model'
import type { Task } from './choose-model'
import type { ModelMessage } from './complete'
import { foreignAmounts } from './foreign-amounts'
import { instruct } from './instructions'
import { ModelFailure } from './model-failure'

/** Someone waits, and their page gives up a little later. */
const PATIENCE_MS = 50_000

/** How often a model may ask for functions before it has to say something. */
const ROUNDS = 6

export interface ModelAnswer {
  answer: Answer
  calls: Call[]
}

interface Conversation {
  /** What was said before. */
  before?: ModelMessage[]
  tools?: Tool[]
  onText?: (text: string) => void
}

/**
 * Lets a model answer a message. It chooses among the functions over the book and finds the words; figures and cards are the
 * functions'. Throws when nothing comes of it.
 */
export async function answerByModel(
  asked: Asked,
  task: Task,
  { before = [], tools = TOOLS, onText }: Conversation = {},
): Promise<ModelAnswer> {
  const signal = AbortSignal.timeout(task.model.timeoutMs ?? PATIENCE_MS)
  const messages: ModelMessage[] = [
    { role: 'system', content: instruct(asked) },
    ...before,
    { role: 'user', content: asked.message },
  ]
  const calls: Call[] = []
  const found: Answer[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const { content, tool_calls, call } = await askModel(asked.database, task, {
      messages,
      tools,
      signal,
      onText,
    })
    calls.push(call)
    if (!tool_calls.length) return { answer: composeAnswer(content, found, messages), calls }

    messages.push({ role: 'assistant', content, tool_calls })
    for (const { id, function: chosen } of tool_calls) {
      const answer = await callTool(asked, chosen.name, readWishes(chosen.arguments))
      // Drafts speak for themselves: they say what to look at before anything is booked.
      if (isDraft(answer) && tool_calls.length === 1) return { answer, calls }
      found.push(answer)
      messages.push({ role: 'tool', tool_call_id: id, content: tellFigures(answer) })
    }
  }
  throw new ModelFailure('ENDLESS')
}

/** Lets a model draft the records of a sentence, and nothing else. Without any, its answer has no card. */
export const draftByModel = (asked: Asked, task: Task): Promise<ModelAnswer> =>
  answerByModel(asked, task, { tools: TOOLS.filter(({ name }) => name === 'draft_records') })

/** What is no JSON is no wish that any function knows, and the model hears so. */
function readWishes(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const isDraft = ({ card_type }: Answer) =>
  card_type === 'TRANSACTION_DRAFT' || card_type === 'TRANSACTION_DRAFTS'

const tellFigures = ({ content, card_data }: Answer) =>
  card_data ? `${content}\n${JSON.stringify(card_data)}` : content

function composeAnswer(words: string, found: Answer[], messages: ModelMessage[]): Answer {
  if (!words.trim()) throw new ModelFailure('SILENT')
  const told = messages.map(({ content }) => content)
  const foreign = foreignAmounts(words, told)
  // It speaks of money without having looked into the book.
  if (foreign.length && !found.length) throw new ModelFailure('INVENTED')
  const remark = foreign.length ? `\n\n${foreign.join('、')} 由 AI 推算，不是账本里的数字。` : ''
  return { ...chooseCard(found), content: words.trim() + remark }
}

/** What waits to be booked comes first. Of several other cards none would be the right one. */
function chooseCard(found: Answer[]): Answer | undefined {
  const cards = found.filter(({ card_type }) => card_type)
  return cards.filter(isDraft).at(-1) ?? (cards.length === 1 ? cards[0] : undefined)
}
