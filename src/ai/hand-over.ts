import { remember } from '@/platform/remember'

/** The review of drafts finds the sentence there when it opens. */
export const handToReview = (sentence: string) => remember('cq_ai_prefill', sentence)
