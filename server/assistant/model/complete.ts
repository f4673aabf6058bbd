import { pictureType } from '@/base/picture-type'
import type { Tool } from '../figures/tools'
import type { Model } from './model'
import { ModelFailure } from './model-failure'
import { readPieces } from './read-pieces'

export interface ToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

export type ModelMessage =
  | { role: 'system'; content: string }
  | { role: 'user'; content: string; picture?: Buffer }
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

const send = ({ url, name, key }: Model, { messages, tools, signal }: Asking) =>
  post(
    `${url}/chat/completions`,
    key ? { authorization: `Bearer ${key}` } : {},
    {
      model: name,
      messages: messages.map(withPicture),
      // Some services take no empty list.
      tools: tools.length ? tools.map(describeTool) : undefined,
      stream: true,
      stream_options: { include_usage: true },
    },
    signal,
  )

const describeTool = ({ name, description, parameters }: Tool) => ({
  type: 'function',
  function: { name, description, parameters },
})

function withPicture(message: ModelMessage) {
  if (!('picture' in message) || !message.picture) return message
  const { role, content, picture } = message
  const url = `data:${pictureType(picture)};base64,${picture.toString('base64')}`
  return {
    role,
    content: [
      { type: 'text', text: content },
      { type: 'image_url', image_url: { url } },
    ],
  }
}

export async function post(url: string, headers: Record<string, string>, body: object, signal: AbortSignal) {
  const reply = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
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
