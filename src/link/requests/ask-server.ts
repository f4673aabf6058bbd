import { Failure, LINE_BROKEN } from '@/base/failure'
import { formatApiError, NO_ANSWER, refusalCode, responseErrorMessage } from './api-errors'
import { LONGEST_WAIT } from './request'

/** `bookFetch` for what belongs to a book, `sessionFetch` for what is only for whoever asked, else `apiFetch`. */
type Road = (path: string, options: RequestInit, switched?: string) => Promise<Response>

/** A line may be dead without anybody saying so, and nobody looks at a page for longer that has no answer. */
export const PATIENCE = 15_000

export interface ServerRequest {
  path: string
  method?: string
  /** Sent as JSON. */
  body?: unknown
  headers?: HeadersInit
  signal?: AbortSignal
}

/** What the person reads when the server refuses: a fixed text, or one made from the reply. */
export type Refusal = string | ((reply: Response) => Promise<string> | string)

/** Gives the server's answer. Those who have changed the user or the book meanwhile read `switched` instead. */
export async function askServer<Answer>(
  send: Road,
  { path, body, signal = AbortSignal.timeout(PATIENCE), ...options }: ServerRequest,
  refusal: Refusal,
  switched?: string,
): Promise<Answer> {
  const reply = await send(path, { ...options, signal, body: JSON.stringify(body) }, switched).catch(
    explainBreak,
  )
  if (!reply.ok) {
    const code = await refusalCode(reply.clone())
    throw new Failure(typeof refusal === 'string' ? refusal : await refusal(reply), { code })
  }
  return reply.json().catch(explainBreak)
}

/** Each browser has words of its own for a line that breaks. Whoever has withdrawn a question wants to hear none. */
function explainBreak(error: Error): never {
  if (error instanceof Failure || error.name === 'AbortError') throw error
  throw new Failure(LINE_BROKEN, { code: NO_ANSWER, cause: error })
}

// Where `src/protocol/` describes what is sent, its type is named: post<NewBook>('/api/books', { name }).

export const get = (path: string): ServerRequest => ({ path })
export const post = <Body>(path: string, body?: Body): ServerRequest => ({ path, method: 'POST', body })
export const remove = (path: string): ServerRequest => ({ path, method: 'DELETE' })

export const within = (limitMs: number, request: ServerRequest): ServerRequest => ({
  ...request,
  signal: AbortSignal.timeout(limitMs),
})

/** A request that comes again with the same key is done once. */
export const keyedBy = (key: string, request: ServerRequest): ServerRequest => ({
  ...request,
  headers: { 'Idempotency-Key': key },
})

/** For what the server works on for a while. A repeat finds nothing left to do. */
export const patiently = (request: ServerRequest) => within(LONGEST_WAIT, request)

/** The server's `detail`, else the text. */
export const detailOr = (text: string) => async (reply: Response) => {
  const { detail } = (await reply.json().catch(() => undefined)) ?? {}
  return formatApiError({ detail }, text)
}

/** Whatever the server says, else the text. */
export const messageOr = (text: string) => (reply: Response) => responseErrorMessage(reply, text)
