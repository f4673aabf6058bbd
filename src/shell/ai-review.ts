import { ref, shallowRef } from 'vue'
import { show } from './navigation'

/** Where drafts come from that are to become records, or what the month tells. */
export type ReviewMode = 'text' | 'receipt' | 'screenshot' | 'insights'

export const reviewMode = ref<ReviewMode>('text')
/** The pictures that the review begins with. */
export const reviewFiles = shallowRef<File[]>([])

export function openAiReview(mode: ReviewMode = 'text', files: File[] = []) {
  reviewMode.value = mode
  reviewFiles.value = files
  show('aiReview')
}
