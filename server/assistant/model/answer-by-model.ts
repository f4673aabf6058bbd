import type { Answer } from '../figures/answer'
import type { Asked } from '../figures/asked'
import { callTool, TOOLS, type Tool } from '../figures/tools'
import { amountsSaid } from '../reading/amounts-said'
import { askModel, type Call } from './ask-model'
import type { Task } from './choose-model'
import type { Asking, ModelMessage, ToolCall } from './complete'
import { composeAnswer, countDrafts, DRAFTS, findDraft, type Found } from './compose-answer'
import { instruct } from './instructions'
import { ModelFailure } from './model-failure'

/** Someone waits, and their page gives up a little later. */
export const PATIENCE_MS = 50_000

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
  onText?: Asking['onText']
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
  const signal = AbortSignal.timeout(PATIENCE_MS)
  const messages: ModelMessage[] = [
    { role: 'system', content: instruct(asked) },
    ...before,
    { role: 'user', content: asked.message },
  ]
  const amounts = amountsSaid(asked.message, asked.today).length
  const runTool = createRunner(asked)
  const calls: Call[] = []
  const found: Found[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const asking = { messages, tools, signal, onText }
    const { content, tool_calls, call } = await askModel(asked.database, task, asking)
    calls.push(call)
    if (!tool_calls.length) return { answer: await composeAnswer(asked, content, found, messages), calls }

    messages.push({ role: 'assistant', content, tool_calls })
    for (const chosen of tool_calls) {
      // Small models may repeat themselves hundreds of times, and each function may read the whole book.
      if (signal.aborted) throw new ModelFailure('TIMEOUT')
      const answer = await runTool(chosen)
      found.push({ tool: chosen.function.name, answer })
      messages.push({ role: 'tool', tool_call_id: chosen.id, content: tellFigures(answer) })
    }
    const draft = findDraft(found)
    if (draft && countDrafts(draft) >= amounts) return { answer: draft, calls }
  }
  throw new ModelFailure('ENDLESS')
}

/** Lets a model draft the records of a sentence, and nothing else. Without any, its answer has no card. */
export const draftByModel = (asked: Asked, task: Task): Promise<ModelAnswer> =>
  answerByModel(asked, task, { tools: TOOLS.filter(({ name }) => name === DRAFTS) })

/** Some models draft each record by itself. What they have drafted stays together. */
function createRunner(asked: Asked) {
  let drafted: unknown[] = []
  return async ({ function: { name, arguments: text } }: ToolCall): Promise<Answer> => {
    const wishes = readWishes(text)
    if (name !== DRAFTS) return callTool(asked, name, wishes)
    const records = [...drafted, ...((wishes as { records?: unknown[] } | null)?.records ?? [])]
    const answer = await callTool(asked, name, { records })
    if (answer.card_type) drafted = records
    return answer
  }
}

/** What is no JSON is no wish that any function knows, and the model hears so. */
function readWishes(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const tellFigures = ({ content, card_data }: Answer) =>
  card_data ? `${content}\n${JSON.stringify(card_data)}` : content
