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

/** Reads what a model says, bit by bit. */
export async function* readPieces(body: ReadableStream<Uint8Array>): AsyncGenerator<Piece> {
  const decoder = new TextDecoder()
  let rest = ''
  let length = 0
  for await (const bytes of body) {
    length += bytes.length
    if (length > LONGEST_REPLY) throw new ModelFailure('TOO_LONG')
    const lines = (rest + decoder.decode(bytes, { stream: true })).split(/\r?\n/)
    rest = lines.pop()!
    for (const line of lines) {
      const data = line.startsWith('data:') && line.slice('data:'.length).trim()
      if (data === '[DONE]') return
      if (data) yield parsePiece(data)
    }
  }
}

function parsePiece(data: string): Piece {
  try {
    const piece: unknown = JSON.parse(data)
    if (isPiece(piece)) return piece
  } catch {
    // Told below.
  }
  throw new ModelFailure('NONSENSE')
}
