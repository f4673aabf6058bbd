import { Failure } from '@/ledger/failure'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { jsonRequest } from './endpoint'
import { apiFetch } from './request'

export interface Exchange {
  /** Sent by POST; without it the request is a GET. */
  body?: unknown
  limitMs: number
  refusal: (reply: Response) => Promise<string> | string
  /** What a reply says that comes after the user, the login or the book has changed. */
  switched: string
}

/** One question to the server about the local ledger. The answer is only for whoever asked. */
export async function exchange(path: string, { body, limitMs, refusal, switched }: Exchange): Promise<any> {
  const identity = captureIdentity()
  const check = () => {
    if (!isIdentityCurrent(identity)) throw new Failure(switched)
  }
  const method = body === undefined ? 'GET' : 'POST'
  const reply = await apiFetch(path, {
    ...jsonRequest({ method, body }),
    signal: AbortSignal.timeout(limitMs),
  })
  check()
  if (!reply.ok) throw new Failure(await refusal(reply))
  const answer = await reply.json()
  check()
  return answer
}
