import type { Answer, NamesIn, RequestName, Requests } from '@/protocol/requests'
import { withQuery } from './addresses'
import { askServer, messageOr } from './ask-server'
import { bookFetch } from './book-fetch'
import { apiFetch } from './request'

/** What a request takes: the values of its address, and what the table of requests says beside its answer. */
type Sent<Name extends RequestName> = Record<NamesIn<Name>, string> & Omit<Requests[Name], 'answer'>

/**
 * Asks the server, and gives its answer:
 *
 *   ask('PUT /api/books/:book_id/members/:member', { book_id, member, body }, '更新成员信息失败')
 *
 * A refusal throws what the server says, else `otherwise`.
 */
export function ask<Name extends RequestName>(
  name: Name,
  sent: Sent<Name>,
  otherwise: string,
): Promise<Answer<Name>> {
  const [method, address] = name.split(' ') as [string, string]
  const { body, query = {}, inBook, ...values } = sent as Record<string, any>
  const path = address.replace(/:(\w+)/g, (_, value: string) => encodeURIComponent(values[value]))
  const road = inBook ? bookFetch : apiFetch
  return askServer(road, { path: withQuery(path, query), method, body }, messageOr(otherwise))
}
