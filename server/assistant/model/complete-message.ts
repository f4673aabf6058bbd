/*
 * Speaks to services whose messages are lists of blocks, and translates to and from the shapes
 * that `complete` uses, so that callers need not know which protocol ran. On the way out,
 * `turnsOf` merges messages into alternating turns and `blocksOf` builds their contents. On the
 * way back, the body is read to its end, checked against `isMessage` and split into text and tool
 * calls.
 */
import { Type } from 'typebox'
import { pictureType } from '@/base/picture-type'
import { isLike } from '../../requests/descriptions'
import { post, type Asking, type Completion, type ModelMessage, type ToolCall } from './complete'
import type { Model } from './model'
import { parse, readText } from './read-pieces'

// The form of services that take messages made of blocks, and tell the whole answer at once.

/** Such a service wants to know. */
const MOST_TOKENS = 8192

/**
 * Kinds of blocks carry different fields, so all but `type` are optional: a text block has `text`,
 * a tool call has `id`, `name` and `input`.
 */
const isMessage = isLike(
  Type.Object({
    content: Type.Array(
      Type.Object({
        type: Type.String(),
        text: Type.Optional(Type.String()),
        id: Type.Optional(Type.String()),
        name: Type.Optional(Type.String()),
        input: Type.Optional(Type.Unknown()),
      }),
    ),
    usage: Type.Optional(Type.Object({ input_tokens: Type.Integer(), output_tokens: Type.Integer() })),
  }),
)

/** Asks a model once, as `complete` does. */
export async function completeMessage(
  { url, name, key }: Model,
  { messages, tools, signal, onText }: Asking,
): Promise<Completion> {
  // System messages travel in a field of their own, joined by blank lines, and `turnsOf` leaves
  // them out. Without a key its header is not sent.
  const body = await post(
    `${url}/messages`,
    { 'anthropic-version': '2023-06-01', ...(key && { 'x-api-key': key }) },
    {
      model: name,
      max_tokens: MOST_TOKENS,
      system: messages.flatMap(({ role, content }) => (role === 'system' ? content : [])).join('\n\n'),
      messages: turnsOf(messages),
      tools: tools.map(({ name: tool, description, parameters }) => ({
        name: tool,
        description,
        input_schema: parameters,
      })),
    },
    signal,
  )
  // The answer is one JSON document, so it can't be parsed before the last part has come.
  let told = ''
  for await (const part of readText(body)) told += part
  const { content: blocks, usage } = parse(told, isMessage)
  const content = blocks.map(({ type, text = '' }) => (type === 'text' ? text : '')).join('')
  // Called once with the whole text, where `complete` calls it as the answer grows.
  onText?.(() => content)
  const calls = blocks.filter(({ type }) => type === 'tool_use')
  return {
    content,
    tool_calls: calls.map(callOf),
    input_tokens: usage?.input_tokens ?? 0,
    output_tokens: usage?.output_tokens ?? 0,
  }
}

/**
 * Turns the input back into JSON text, the form that `ToolCall` has. A call without input gets
 * "{}", which still parses as an object.
 */
const callOf = ({
  id = '',
  name = '',
  input,
}: {
  id?: string
  name?: string
  input?: unknown
}): ToolCall => ({
  id,
  type: 'function',
  function: { name, arguments: JSON.stringify(input ?? {}) },
})

/** Both sides speak in turn: what functions have found belongs to the other side, and stands together. */
function turnsOf(messages: ModelMessage[]) {
  // An assistant message with two calls, followed by two tool messages, becomes one assistant turn
  // and one user turn with two results.
  const turns: { role: 'user' | 'assistant'; content: object[] }[] = []
  for (const message of messages) {
    if (message.role === 'system') continue
    const role = message.role === 'assistant' ? 'assistant' : 'user'
    const last = turns.at(-1)
    // Adds to an array that `blocksOf` has newly made, so the caller's messages stay unchanged and
    // can be sent again next round.
    if (last?.role === role) last.content.push(...blocksOf(message))
    else turns.push({ role, content: blocksOf(message) })
  }
  return turns
}

function blocksOf(message: ModelMessage): object[] {
  const { content } = message
  if (message.role === 'tool') return [{ type: 'tool_result', tool_use_id: message.tool_call_id, content }]
  // An empty text is refused.
  const words = content ? [{ type: 'text', text: content }] : []
  // Words come before the calls, in one turn. The ids are kept, since each later result refers to
  // its call by id.
  if (message.role === 'assistant') return [...words, ...(message.tool_calls ?? []).map(blockOfCall)]
  return 'picture' in message && message.picture ? [blockOfPicture(message.picture), ...words] : words
}

/**
 * Undoes `callOf`: the service wants the input as an object, not as text.
 */
const blockOfCall = ({ id, function: { name, arguments: text } }: ToolCall) => ({
  type: 'tool_use',
  id,
  name,
  input: JSON.parse(text),
})

const blockOfPicture = (picture: Buffer) => ({
  type: 'image',
  source: { type: 'base64', media_type: pictureType(picture), data: picture.toString('base64') },
})
