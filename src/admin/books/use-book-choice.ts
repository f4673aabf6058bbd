import { ref } from 'vue'
import { kept } from '../kept'

export const ALL_BOOKS = 'all'

/** Which book the pages look at. */
export const useBookChoice = kept(() => ({ selectedBookId: ref(ALL_BOOKS) }))
