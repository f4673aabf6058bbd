import type { AiChatEvents, AiChatResult } from '@/protocol/assistant'
import type { Person } from './household'

type ChatEvent = {
  [Name in keyof AiChatEvents]: { name: Name; data: AiChatEvents[Name] }
}[keyof AiChatEvents]

export const inChat = ({ bookId }: Person, path: string) => `/api/v1/ai/chat/${path}?book_id=${bookId}`

/** Says something to the assistant and waits for the end of its answer. */
export async function say(person: Person, content: string, message_id: string = crypto.randomUUID()) {
  const { status, headers, body } = await person.post(inChat(person, 'stream'), { message_id, content })
  const events = status === 200 ? readEvents(body) : []
  const last = events.at(-1)
  return { status, headers, body, events, answer: (last?.name === 'result' ? last.data : {}) as AiChatResult }
}

const readEvents = (text: string) =>
  text
    .split('\n\n')
    .filter(Boolean)
    .map((block) => {
      const [, name, data] = /^event: (\w+)\ndata: (.*)$/.exec(block)!
      return { name, data: JSON.parse(data!) } as ChatEvent
    })
