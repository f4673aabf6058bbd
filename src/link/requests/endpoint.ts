import { formatApiError, responseErrorMessage } from './api-errors'
import { apiFetch } from './request'
import { Failure } from '@/ledger/failure'

export interface EndpointRequest {
  path: string
  method?: string
  /** Sent as JSON. */
  body?: unknown
  headers?: HeadersInit
  signal?: AbortSignal
}

/** What the person reads when the server refuses: a fixed text, or one made from the reply. */
type Refusal = string | ((reply: Response) => Promise<string>)

/** One request of the server's: what is asked with which arguments, and how its refusal reads. */
export function endpoint<Arguments extends unknown[], Answer = any>(
  request: (...values: Arguments) => EndpointRequest,
  refusal: Refusal,
) {
  return async (...values: Arguments): Promise<Answer> => {
    const { path, ...options } = request(...values)
    const reply = await apiFetch(path, jsonRequest(options))
    if (!reply.ok) throw new Failure(typeof refusal === 'string' ? refusal : await refusal(reply))
    return reply.json()
  }
}

export const get = (path: string): EndpointRequest => ({ path })
export const post = (path: string, body?: unknown): EndpointRequest => ({ path, method: 'POST', body })

/** The server's `detail`, else the text. */
export const detailOr = (text: string) => async (reply: Response) => {
  const { detail } = (await reply.json().catch(() => undefined)) ?? {}
  return formatApiError({ detail }, text)
}

/** Whatever the server says, else the text. */
export const messageOr = (text: string) => (reply: Response) => responseErrorMessage(reply, text)

export function jsonRequest({ body, headers, ...options }: Omit<EndpointRequest, 'path'>): RequestInit {
  if (body === undefined) return { ...options, headers }
  const json = new Headers(headers)
  json.set('Content-Type', 'application/json')
  return { ...options, headers: json, body: JSON.stringify(body) }
}
