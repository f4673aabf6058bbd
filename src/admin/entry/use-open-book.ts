import { getCachedBooks } from '@/link/books/books'
import { live } from '@/storage/live'

/**
 * Where records and bills from the console land: in the book that the operator's own ledger has open, whichever one the
 * pages here look at. Nothing as long as this browser does not know it.
 */
export const useOpenBook = () => live(() => getCachedBooks().find(({ is_default }) => is_default))
