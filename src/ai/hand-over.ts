import { remember } from '@/platform/remember'

/** A sentence on its way from the chat to the review of drafts. */
export interface HandedSentence {
  sentence: string
  /** The answer that has drafted its records. Without one it is read there. */
  answerId?: string
}

const SLOT = 'cq_ai_prefill'
let draftedBy: string | undefined

/** The review finds it there when it opens. */
export function handToReview({ sentence, answerId }: HandedSentence) {
  remember(SLOT, sentence)
  draftedBy = answerId
}

export const isSentenceWaiting = () => Boolean(localStorage.getItem(SLOT))

export function takeSentence(): HandedSentence {
  const handed = { sentence: localStorage.getItem(SLOT) ?? '', answerId: draftedBy }
  localStorage.removeItem(SLOT)
  draftedBy = undefined
  return handed
}
