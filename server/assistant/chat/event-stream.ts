import { PassThrough, type Readable } from 'node:stream'
import type { AiChatEvents, AiChatResult } from '@/protocol/assistant'
import { explainError } from '../../requests/errors'
import type { Writing } from './answering'

const eventOf = <Name extends keyof AiChatEvents>(name: Name, data: AiChatEvents[Name]) =>
  `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`

/** Tells one listener of an answer, as it is written and when it is done. */
export function streamAnswer(
  { events, answer }: Writing,
  finish: (answer: Awaited<Writing['answer']>) => AiChatResult,
): Readable {
  const stream = new PassThrough()
  const tell = (preview: string) => stream.write(eventOf('delta', { preview }))
  events.on('preview', tell)
  stream.on('close', () => events.off('preview', tell))
  answer
    .then((message) => eventOf('result', finish(message)))
    .catch((error) => eventOf('error', explainError(error, 'An answer of the assistant')))
    .then((last) => stream.end(last))
  return stream
}
