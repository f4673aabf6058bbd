import { getCachedBooks } from '@/link/books/books'
import { live } from '@/storage/live'

/**
 * Where records and bills from the console land: in the operator's own book, whichever one its pages look at. Nothing as
 * long as this browser does not know it.
 */
export const useOwnBook = () => live(() => getCachedBooks().find(({ is_default }) => is_default))
