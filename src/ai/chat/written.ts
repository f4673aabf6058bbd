import { reactive } from 'vue'
import type { AiChatRequest } from '@/protocol/assistant'
import { captureOwner } from '@/storage/identity'

/** What someone has written to the assistant about a book, and has no answer to. */
interface Written {
  /** What stands in the input line. */
  input: string
  /** The last message as long as it has no answer. Sent again, it is the same one, and is charged once. */
  unanswered?: AiChatRequest
}

const byOwner = new Map<string, Written>()

/** It waits while the chat is closed: without a network one leaves to record by hand, and comes back later. */
export function findWritten(): Written {
  const owner = JSON.stringify(captureOwner())
  const written = byOwner.get(owner) ?? reactive<Written>({ input: '' })
  byOwner.set(owner, written)
  return written
}
