import { ref } from 'vue'
import { open } from './navigation'

/** What the assistant's drafts were made from. */
export type ReviewMode = 'text'

/** What the review of drafts begins with. */
export const reviewMode = ref<ReviewMode>('text')

export function openAiReview(mode: ReviewMode = 'text') {
  reviewMode.value = mode
  Object.assign(open, { aiReview: true })
}
