import { remember } from '@/platform/remember'

// A sentence on its way from the chat to the review of drafts.
const SLOT = 'cq_ai_prefill'

/** The review finds it there when it opens. */
export const handToReview = (sentence: string) => remember(SLOT, sentence)

export const isSentenceWaiting = () => Boolean(localStorage.getItem(SLOT))

export function takeSentence(): string {
  const sentence = localStorage.getItem(SLOT) ?? ''
  localStorage.removeItem(SLOT)
  return sentence
}
