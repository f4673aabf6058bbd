import { Failure } from '@/base/failure'
import { IDBFactory } from 'fake-indexeddb'
import { vi } from 'vitest'
import { appLocked } from '@/platform/app-lock'
import { getActiveBookId, setActiveBook } from '@/storage/active-book'
import { runBootstrap } from '@/storage/book-download'
import { ensureRepositoryReady, resetRepositorySession } from '@/storage/session'
import { setAuthToken } from './login/change-login'

// What the tests of this room start from: an empty device, a signed-in user with a book, and a server that answers
// what it is told to.

export interface SentRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: Headers
  body: any
  signal?: AbortSignal | null
}

type Answer = unknown | ((request: SentRequest) => unknown)

export function emptyDevice() {
  resetRepositorySession()
  localStorage.clear()
  sessionStorage.clear()
  appLocked.value = false
  vi.stubGlobal('indexedDB', new IDBFactory())
}

export async function signInHere({ userId = 'user-1', token = 'token-1', bookId = 'book-1' } = {}) {
  await setAuthToken(token, { id: userId })
  if (bookId) setActiveBook(bookId)
  await ensureRepositoryReady()
}

/** The device has all that the server holds of the active book. */
export const downloadBook = () =>
  runBootstrap(getActiveBookId(), async (book_id) => ({
    book_id,
    snapshot_id: 'snapshot-1',
    anchor_seq: 0,
    observed_seq: 0,
    rows: [],
    has_more: false,
  }))

/**
 * Answers by `METHOD /path`: with a value as JSON, with a whole response, or with what a function makes of the request.
 * Anything else is not found. Gives the list of requests, which grows.
 */
export function answerRequests(answers: Record<string, Answer>): SentRequest[] {
  const sent: SentRequest[] = []
  vi.stubGlobal('fetch', async (address: string, options: RequestInit = {}) => {
    const url = new URL(address, location.href)
    const { method = 'GET', body, signal } = options
    const request: SentRequest = {
      method,
      path: url.pathname,
      query: Object.fromEntries(url.searchParams),
      headers: new Headers(options.headers),
      body: typeof body === 'string' ? JSON.parse(body) : body,
      signal,
    }
    sent.push(request)
    const answer = answers[`${method} ${url.pathname}`]
    const value = typeof answer === 'function' ? await answer(request) : answer
    if (value instanceof Response) return value.clone()
    return value === undefined
      ? refusal(404, { detail: '没有这个地址' })
      : new Response(JSON.stringify(value))
  })
  return sent
}

export const refusal = (status: number, body: unknown = {}) => new Response(JSON.stringify(body), { status })

/** A promise that the test settles when it likes. */
export function later<T = void>() {
  let settle!: (...value: T extends void ? [] : [T]) => void
  let fail!: (error: Error) => void
  const promise = new Promise<T>((resolve, reject) => {
    settle = resolve as typeof settle
    fail = reject
  })
  return { promise, settle, fail }
}

/** Lets replies arrive and the database answer until the condition holds. */
export async function until(condition: () => boolean) {
  const begun = performance.now()
  while (!condition()) {
    if (performance.now() - begun > 15_000) throw new Failure('那件事一直没有发生')
    await new Promise((resolve) => setImmediate(resolve))
  }
}
