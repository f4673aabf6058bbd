import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { assertSameBook } from '../books/same-book'
import { apiFetch } from './request'

/** Like `apiFetch`, for an answer that is only for the user, the login and the book that asked. */
export async function sessionFetch(
  path: string,
  options?: RequestInit,
  switched?: string,
): Promise<Response> {
  const identity = captureIdentity()
  return reserveFor(identity, await apiFetch(path, options), switched)
}

/** The user, the login or the book may change while a reply is on its way, and while its body still arrives. */
export function reserveFor(
  identity: SessionIdentity,
  reply: Response,
  switched = '账号或账本已切换，已取消旧响应',
): Response {
  assertSameBook(identity, switched)
  const readJson = reply.json.bind(reply)
  reply.json = async () => {
    const body = await readJson()
    assertSameBook(identity, switched)
    return body
  }
  return reply
}
