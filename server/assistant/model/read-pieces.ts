import { Type, type Static, type TSchema } from 'typebox'
import { nullable } from '@/protocol/fields'
import { isLike } from '../../requests/descriptions'
import { ModelFailure } from './model-failure'

const maybe = <Kind extends TSchema>(kind: Kind) => Type.Optional(nullable(kind))

const ToolPiece = Type.Object({
  id: maybe(Type.String()),
  function: Type.Optional(Type.Object({ name: maybe(Type.String()), arguments: maybe(Type.String()) })),
})

const Delta = Type.Object({ content: maybe(Type.String()), tool_calls: maybe(Type.Array(ToolPiece)) })

/** A bit of an answer. What it has been counted as comes last, without any choice. */
type Piece = Static<typeof Piece>
const Piece = Type.Object({
  choices: Type.Array(Type.Object({ delta: Type.Optional(Delta), finish_reason: maybe(Type.String()) })),
  usage: maybe(Type.Object({ prompt_tokens: Type.Integer(), completion_tokens: Type.Integer() })),
})

const isPiece = isLike(Piece)

/** More than any answer needs. */
const LONGEST_REPLY = 2 * 2 ** 20

/** The text of a reply as it arrives. */
export async function* readText(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let length = 0
  for await (const bytes of body) {
    length += bytes.length
    if (length > LONGEST_REPLY) throw new ModelFailure('TOO_LONG')
    yield decoder.decode(bytes, { stream: true })
  }
}

/** Reads what a model says, bit by bit. */
export async function* readPieces(body: ReadableStream<Uint8Array>): AsyncGenerator<Piece> {
  let rest = ''
  for await (const text of readText(body)) {
    const lines = (rest + text).split(/\r?\n/)
    rest = lines.pop()!
    for (const line of lines) {
      const data = line.startsWith('data:') && line.slice('data:'.length).trim()
      if (data === '[DONE]') return
      if (data) yield parse(data, isPiece)
    }
  }
}

export function parse<Told>(text: string, isSuch: (told: unknown) => told is Told): Told {
  try {
    const told: unknown = JSON.parse(text)
    if (isSuch(told)) return told
  } catch {
    // Told below.
  }
  throw new ModelFailure('NONSENSE')
}
