import { EventEmitter } from 'node:events'
import type { AiChatMessage } from '@/protocol/assistant'
import type { Membership } from '../../requests/membership'
import type { Models } from '../model/choose-model'
import type { ChatQuestion } from './conversation'
import { writeAnswer } from './write-answer'

/** An answer that is being written, and whoever listens to it. */
export interface Writing {
  /** `preview` tells the whole answer as far as it is written. */
  events: EventEmitter<{ preview: [string] }>
  answer: Promise<AiChatMessage>
}

/** Answers each question once, however often it is asked meanwhile, and whether or not anybody still listens. */
export function createAnswering(models: Models) {
  const atWork = new Map<string, Writing>()

  return (book: Membership, question: ChatQuestion): Writing => {
    const events: Writing['events'] = new EventEmitter()
    if (question.answer) return { events, answer: Promise.resolve(question.answer) }

    const name = `${question.conversation_id} ${question.message_id}`
    const begun = atWork.get(name)
    if (begun) return begun
    const onText = atIntervals((text) => events.emit('preview', text))
    const answer = writeAnswer(models, book, question, onText).finally(() => atWork.delete(name))
    const writing = { events, answer }
    atWork.set(name, writing)
    return writing
  }
}

/**
 * Every preview holds the whole answer so far. The longer it is the more rarely it is sent, so that all of them together stay
 * below the 4 MiB that a page reads.
 */
function atIntervals(tell: (text: string) => void) {
  let next = 0
  return (read: () => string) => {
    if (Date.now() < next) return
    const text = read()
    next = Date.now() + Math.max(100, text.length / 10)
    tell(text)
  }
}
