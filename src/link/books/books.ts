import { Failure } from '@/base/failure'
import type { Book } from '@/ledger/types'
import { announce } from '@/platform/events'
import { forgetActiveBook, getActiveBookId, setActiveBook } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { hasStoredUser } from '../login/credentials'
import { readCopiedList, writeCopy } from '../copies/local-copies'
import { ask } from '../requests/ask'
import { scopedStorageKey } from '../copies/scoped-keys'
import { requestKey, shareInFlight } from '../requests/share-in-flight'

const booksKey = () => scopedStorageKey('cq_cached_books', false)
const currencyKey = (bookId: string) => `${scopedStorageKey('cq_book_currency', false)}:b:${bookId}`
const storedBooks = () => readCopiedList<Book>(booksKey()) ?? []

/** The books that this device has seen. The active one is marked as the default. */
export function getCachedBooks(): Book[] {
  if (!hasStoredUser()) return []
  const active = getActiveBookId()
  const books = storedBooks()
  return active ? books.map((book) => ({ ...book, is_default: book.id === active ? 1 : 0 })) : books
}

/** The books at once when the device knows them; they are refreshed meanwhile. */
export async function loadBookList(): Promise<Book[]> {
  const identity = captureIdentity()
  const cached = getCachedBooks()
  const refresh = shareInFlight(requestKey('books', identity), refreshBooks)
  return cached.length && identity.bookId ? cached : refresh
}

/** Asks the server for the books. Without an answer the known ones stay. */
export async function refreshBooks(): Promise<Book[]> {
  const identity = captureIdentity()
  if (!hasStoredUser() || !navigator.onLine) return storedBooks()
  // Being offline is no failure: the known books stay.
  await receiveBooks().catch(() => {})
  return isIdentityCurrent(identity, false) ? getCachedBooks() : []
}

/** The same for those who can't go on without the answer. */
export async function receiveBooks() {
  const identity = captureIdentity()
  const known = storedBooks()
  const received = await ask('GET /api/books', {}, '账本列表暂不可用')
  if (!isIdentityCurrent(identity)) return
  // What has come or gone here while the request was on its way is not in the reply.
  const now = storedBooks()
  const present = received
    .filter((book) => !isListed(book, known) || isListed(book, now))
    .map((book) => keepCreators(book, now))
  const unlisted = now.filter((book) => !isListed(book, received))
  storeBooks([...present, ...unlisted])
  const first = firstOf(present)
  if (!identity.bookId && first) setActiveBook(first.id)
  announce('books:updated')
  await Promise.all(unlisted.filter((book) => isListed(book, known)).map(askForMembers))
}

/**
 * The server tells whoever has left a book so, and with that the book goes from this device. One that it does not know, as
 * after a loss of data, stays with all that was recorded there.
 */
const askForMembers = ({ id }: Book) =>
  ask('GET /api/books/:book_id/members', { book_id: id }, '').catch(() => {})

export async function createBook(name: string): Promise<Book> {
  const sent = { once: true, body: { name } } as const
  const switched = '账号或账本已切换'
  const book = await ask('POST /api/books', sent, '创建账本失败', { switched }).catch((error) => {
    // Only the answer may be lost: whoever finds the book in the list does not create another one.
    void loadBookList()
    throw error
  })
  storeBooks([...getCachedBooks().filter(({ id }) => id !== book.id), book])
  return book
}

export async function switchBook(bookId: string) {
  if (!getCachedBooks().some((book) => book.id === bookId)) {
    throw new Failure('此账本尚未在本机确认，请联网加载账本列表')
  }
  setActiveBook(bookId)
  await ensureRepositoryReady()
  return { status: 'ok', message: '已切换本机账本' }
}

export function getCurrentBookCurrency(): string {
  const bookId = getActiveBookId()
  const book = getCachedBooks().find(({ id }) => id === bookId)
  return book?.currency || localStorage.getItem(currencyKey(bookId)) || 'CNY'
}

/** Makes sure that there is a book to write into. */
export async function ensureBookReady() {
  if (!hasStoredUser()) throw new Failure('请先登录')
  if (getActiveBookId()) return
  const first = firstOf(getCachedBooks())
  if (first) setActiveBook(first.id)
  else await loadBookList()
  if (!getActiveBookId()) throw new Failure('尚未确认本地账本，请联网加载账本后重试')
}

/** Turns away from a book that is to go from this device. Without another one the next list chooses. */
export function turnFromBook(bookId: string) {
  if (bookId !== getActiveBookId()) return
  const other = firstOf(storedBooks().filter(({ id }) => id !== bookId))
  if (other) setActiveBook(other.id)
  else forgetActiveBook()
}

/** Gives the book, if it was in the list. */
export function unlistBook(bookId: string): Book | undefined {
  const books = storedBooks()
  storeBooks(books.filter(({ id }) => id !== bookId))
  return books.find(({ id }) => id === bookId)
}

/** Whoever came by an invitation never wrote into the book of their own: they are here to write into the family's. */
function firstOf(books: Book[]): Book | undefined {
  const own = books.find((book) => book.is_default) ?? books[0]
  if (own?.transaction_count !== 0 || own.is_shared) return own
  return books.find((book) => book.is_shared && book.rights?.add !== false) ?? own
}

/** Nobody who was ever in a book leaves its list: a server that went back to a backup hears from here whom it has lost. */
function keepCreators(book: Book, books: Book[]): Book {
  const { creators } = books.find(({ id }) => id === book.id) ?? {}
  if (!creators) return book
  const everybody = [...creators, ...(book.creators ?? [])]
  return { ...book, creators: [...new Map(everybody.map((one) => [one.creator_id, one])).values()] }
}

const isListed = ({ id }: Book, books: Book[]) => books.some((book) => book.id === id)

function storeBooks(books: Book[]) {
  writeCopy(booksKey(), books)
  for (const { id, currency } of books) {
    if (id && currency) localStorage.setItem(currencyKey(id), currency)
  }
}
