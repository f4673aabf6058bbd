import { Type, type Static } from 'typebox'
import { nullable } from '@/protocol/fields'
import { isLike } from '../../requests/descriptions'
import type { Tool } from '../figures/tools'
import type { Model } from './choose-model'
import { ModelFailure } from './model-failure'

export interface ToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

export type ModelMessage =
  | { role: 'system' | 'user'; content: string }
  | { role: 'assistant'; content: string; tool_calls?: ToolCall[] }
  | { role: 'tool'; content: string; tool_call_id: string }

export interface Completion {
  content: string
  tool_calls: ToolCall[]
  /** None where the service reports none. */
  input_tokens: number
  output_tokens: number
}

const maybe = <Kind extends Parameters<typeof nullable>[0]>(kind: Kind) => Type.Optional(nullable(kind))

type ToolPiece = Static<typeof ToolPiece>
const ToolPiece = Type.Object({
  id: maybe(Type.String()),
  function: Type.Optional(Type.Object({ name: maybe(Type.String()), arguments: maybe(Type.String()) })),
})

const isPiece = isLike(
  Type.Object({
    choices: Type.Array(
      Type.Object({
        delta: Type.Optional(
          Type.Object({ content: maybe(Type.String()), tool_calls: maybe(Type.Array(ToolPiece)) }),
        ),
        finish_reason: maybe(Type.String()),
      }),
    ),
    usage: maybe(Type.Object({ prompt_tokens: Type.Integer(), completion_tokens: Type.Integer() })),
  }),
)

/** More than any answer needs. */
const LONGEST_REPLY = 2 * 2 ** 20

/** Asks a model once. `onText` hears the answer so far whenever it has grown. */
export async function complete(
  { url, name, key }: Model,
  messages: ModelMessage[],
  tools: Tool[],
  signal: AbortSignal,
  onText: (text: string) => void = () => {},
): Promise<Completion> {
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

  const completion: Completion = { content: '', tool_calls: [], input_tokens: 0, output_tokens: 0 }
  let isFinished = false
  for await (const data of readEvents(reply.body)) {
    if (data === '[DONE]') break
    const piece = parsePiece(data)
    const [choice] = piece.choices
    if (choice?.delta?.content) {
      completion.content += choice.delta.content
      onText(completion.content)
    }
    for (const part of choice?.delta?.tool_calls ?? []) addPart(completion.tool_calls, part)
    isFinished ||= Boolean(choice?.finish_reason)
    completion.input_tokens = piece.usage?.prompt_tokens ?? completion.input_tokens
    completion.output_tokens = piece.usage?.completion_tokens ?? completion.output_tokens
  }
  if (!isFinished) throw new ModelFailure('BROKEN_OFF')
  return completion
}

async function* readEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  let length = 0
  for await (const bytes of body) {
    length += bytes.length
    if (length > LONGEST_REPLY) throw new ModelFailure('TOO_LONG')
    const lines = (rest + decoder.decode(bytes, { stream: true })).split(/\r?\n/)
    rest = lines.pop()!
    for (const line of lines) if (line.startsWith('data:')) yield line.slice('data:'.length).trim()
  }
}

function parsePiece(data: string) {
  try {
    const piece: unknown = JSON.parse(data)
    if (isPiece(piece)) return piece
  } catch {
    // Told below.
  }
  throw new ModelFailure('NONSENSE')
}

/** One call follows the other, each with its id and name first and then its wishes bit by bit. */
function addPart(calls: ToolCall[], { id, function: part }: ToolPiece) {
  const last = calls.at(-1)
  const isNew = !last || (id ? id !== last.id : Boolean(part?.name))
  const call: ToolCall = isNew
    ? { id: id || `call_${calls.length}`, type: 'function', function: { name: '', arguments: '' } }
    : last
  if (isNew) calls.push(call)
  call.function.name ||= part?.name ?? ''
  call.function.arguments += part?.arguments ?? ''
}
