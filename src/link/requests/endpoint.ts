import { Failure } from '@/ledger/failure'
import { formatApiError, responseErrorMessage } from './api-errors'

export interface EndpointRequest {
  path: string
  method?: string
  /** Sent as JSON. */
  body?: unknown
  headers?: HeadersInit
  signal?: AbortSignal
}

/** What the person reads when the server refuses: a fixed text, or one made from the reply. */
type Refusal = string | ((reply: Response) => Promise<string> | string)

/** `bookFetch` for what belongs to a book, `sessionFetch` for what is only for whoever asked, else `apiFetch`. */
type Road = (path: string, options: RequestInit, switched?: string) => Promise<Response>

/**
 * One request of the server's: the road that it takes, what is asked with which arguments, and how a refusal reads.
 * `switched` is the sentence for those who have changed the user or the book meanwhile.
 */
export function endpoint<Arguments extends unknown[], Answer = any>(
  send: Road,
  request: (...values: Arguments) => EndpointRequest,
  refusal: Refusal,
  switched?: string,
) {
  return async (...values: Arguments): Promise<Answer> => {
    const { path, body, ...options } = request(...values)
    const reply = await send(path, { ...options, body: JSON.stringify(body) }, switched)
    if (!reply.ok) throw new Failure(typeof refusal === 'string' ? refusal : await refusal(reply))
    return reply.json()
  }
}

export const get = (path: string): EndpointRequest => ({ path })
export const post = (path: string, body?: unknown): EndpointRequest => ({ path, method: 'POST', body })
export const remove = (path: string): EndpointRequest => ({ path, method: 'DELETE' })

export const within = (limitMs: number, request: EndpointRequest): EndpointRequest => ({
  ...request,
  signal: AbortSignal.timeout(limitMs),
})

/** The server's `detail`, else the text. */
export const detailOr = (text: string) => async (reply: Response) => {
  const { detail } = (await reply.json().catch(() => undefined)) ?? {}
  return formatApiError({ detail }, text)
}

/** Whatever the server says, else the text. */
export const messageOr = (text: string) => (reply: Response) => responseErrorMessage(reply, text)
