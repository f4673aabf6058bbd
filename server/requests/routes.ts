import type { TypeBoxTypeProvider } from '@fastify/type-provider-typebox'
import type {
  FastifyBaseLogger,
  FastifyInstance,
  RawReplyDefaultExpression,
  RawRequestDefaultExpression,
  RawServerDefault,
} from 'fastify'
import { Type, type TSchema } from 'typebox'
import type { Right } from '../books/rights'

// What routes are written with:
//
//   app.post('/api/books', takes(NewBook), ({ body, user }) => …)
//   app.get('/api/sync/delta', asks(DeltaQuestion), ({ query, book }) => …)
//   app.put('/api/books/:id', takes(BookPatch, 'id'), ({ params, body }) => …)
//
// Bodies and queries are described in `src/protocol/`. A handler gets only what is like its description, and knows the
// types.

export type App = FastifyInstance<
  RawServerDefault,
  RawRequestDefaultExpression,
  RawReplyDefaultExpression,
  FastifyBaseLogger,
  TypeBoxTypeProvider
>

/** A request with a body, and what its address names. */
export const takes = <Body extends TSchema, Name extends string>(body: Body, ...address: Name[]) => ({
  schema: { body, params: texts(address) },
})

/** A request with a query, and what its address names. */
export const asks = <Query extends TSchema, Name extends string>(query: Query, ...address: Name[]) => ({
  schema: { querystring: query, params: texts(address) },
})

/** What it takes in the book that a request names; to see it, unless something else is said. */
export const needs = <Options extends object>(right: Right | 'membership', options = {} as Options) => ({
  ...options,
  config: { right },
})

/** A request with nothing but its address. */
export const names = <Name extends string>(...address: Name[]) => ({ schema: { params: texts(address) } })

const texts = <Name extends string>(address: Name[]) =>
  Type.Unsafe<Record<Name, string>>(
    Type.Object(Object.fromEntries(address.map((name) => [name, Type.String()]))),
  )
