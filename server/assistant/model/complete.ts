import type { Tool } from '../figures/tools'
import type { Model } from './choose-model'
import { ModelFailure } from './model-failure'
import { readPieces } from './read-pieces'

export interface ToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

export type ModelMessage =
  | { role: 'system' | 'user'; content: string }
  | { role: 'assistant'; content: string; tool_calls?: ToolCall[] }
  | { role: 'tool'; content: string; tool_call_id: string }

export interface Asking {
  messages: ModelMessage[]
  tools: Tool[]
  signal: AbortSignal
  /** Hears whenever the answer has grown, and may read it. A long one that is read each time takes all the server's time. */
  onText?: (read: () => string) => void
}

export interface Completion {
  content: string
  tool_calls: ToolCall[]
  /** None where the service reports none. */
  input_tokens: number
  output_tokens: number
}

/** Some models at home think aloud before they answer. That is not for the person, from the first letters on. */
const THOUGHTS = /^\s*<(?:\w*$|think>[^]*?(?:<\/think>\s*|$))/

/** Asks a model once. */
export async function complete(model: Model, asking: Asking): Promise<Completion> {
  const completion: Completion = { content: '', tool_calls: [], input_tokens: 0, output_tokens: 0 }
  let words = ''
  const readAnswer = () => words.replace(THOUGHTS, '')
  let isFinished = false
  for await (const { choices, usage } of readPieces(await send(model, asking))) {
    const [choice] = choices
    if (choice?.delta?.content) {
      words += choice.delta.content
      asking.onText?.(readAnswer)
    }
    for (const { id, function: part } of choice?.delta?.tool_calls ?? []) {
      addPart(completion.tool_calls, id, part?.name, part?.arguments)
    }
    isFinished ||= Boolean(choice?.finish_reason)
    completion.input_tokens = usage?.prompt_tokens ?? completion.input_tokens
    completion.output_tokens = usage?.completion_tokens ?? completion.output_tokens
  }
  if (!isFinished) throw new ModelFailure('BROKEN_OFF')
  return { ...completion, content: readAnswer() }
}

async function send({ url, name, key }: Model, { messages, tools, signal }: Asking) {
  const reply = await fetch(`${url}/chat/completions`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
    body: JSON.stringify({
      model: name,
      messages,
      tools: tools.map((tool) => ({
        type: 'function',
        function: { name: tool.name, description: tool.description, parameters: tool.parameters },
      })),
      stream: true,
      stream_options: { include_usage: true },
    }),
    // What a family asks goes where the household has said, and nowhere else.
    redirect: 'error',
    signal,
  })
  if (!reply.ok || !reply.body) throw new ModelFailure(`HTTP_${reply.status}`)
  return reply.body
}

/** One call follows the other, each with its id and name first and then its wishes bit by bit. */
function addPart(calls: ToolCall[], id?: string | null, name?: string | null, text?: string | null) {
  const last = calls.at(-1)
  const isNew = !last || (id ? id !== last.id : Boolean(name))
  const call: ToolCall = isNew
    ? { id: id || `call_${calls.length}`, type: 'function', function: { name: '', arguments: '' } }
    : last
  if (isNew) calls.push(call)
  call.function.name ||= name ?? ''
  call.function.arguments += text ?? ''
}
