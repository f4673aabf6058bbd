import type { FastifyReply, FastifyRequest, HTTPMethods } from 'fastify'
import type { Static, TSchema } from 'typebox'
import type { Answer, NamesIn, RequestName, Requests } from '@/protocol/requests'
import type { Right } from '../books/rights'
import type { App } from './routes'

type Sent<Name extends RequestName, Key extends string> =
  Requests[Name] extends Record<Key, infer Value> ? Value : undefined

/** A description of exactly what the table of requests says. */
type Describes<Value, Description extends TSchema> = [Value, Static<Description>] extends [
  Static<Description>,
  Value,
]
  ? Description
  : never

interface Rules<Body, Query> {
  /** What it takes in the book that the request names; to see it, unless something else is said. */
  needs?: Right | 'membership'
  /** Describes the body. */
  takes?: Body
  /** Describes the query. */
  asks?: Query
  bodyLimit?: number
}

type Described<Name extends RequestName, Body extends TSchema, Query extends TSchema> = Rules<
  Describes<Sent<Name, 'body'>, Body>,
  Describes<Sent<Name, 'query'>, Query>
> &
  (Sent<Name, 'body'> extends undefined ? unknown : { takes: unknown }) &
  (Sent<Name, 'query'> extends undefined ? unknown : { asks: unknown })

interface Asked<Name extends RequestName> extends Omit<FastifyRequest, 'body' | 'params' | 'query'> {
  params: Record<NamesIn<Name>, string>
  body: Sent<Name, 'body'>
  query: Sent<Name, 'query'>
}

/**
 * Answers a request of `src/protocol/requests.ts`:
 *
 *   serve(app, 'PUT /api/books/:book_id/members/:member', { takes: MemberPatch }, ({ book, params, body }) => …)
 *
 * What is sent is like its description before the handler sees it, and who sent it has the right that it `needs`.
 */
export function serve<
  Name extends RequestName,
  Body extends TSchema = TSchema,
  Query extends TSchema = TSchema,
>(
  app: App,
  name: Name,
  { needs: right, takes: body, asks: querystring, bodyLimit }: Described<Name, Body, Query>,
  handler: (request: Asked<Name>, reply: FastifyReply) => Answer<Name> | Promise<Answer<Name>>,
) {
  const [method, url] = name.split(' ') as [HTTPMethods, string]
  const schema = { ...(body && { body }), ...(querystring && { querystring }) }
  app.route({ method, url, schema, bodyLimit, config: { right }, handler: handler as never })
}
