// The chat leaves a sentence there for the review to take up.
const SLOT = 'cq_ai_prefill'

export const isSentenceWaiting = () => Boolean(localStorage.getItem(SLOT))

export function takeSentence(): string {
  const sentence = localStorage.getItem(SLOT) ?? ''
  localStorage.removeItem(SLOT)
  return sentence
}
