import type { FastifyInstance, FastifyRequest, HTTPMethods } from 'fastify'
import type { Static, TSchema } from 'typebox'
import type { ForOperators } from '@/protocol/console/requests'
import type { Answer, InBooks, NamesIn, RequestName, Requests } from '@/protocol/requests'
import type { Membership } from './membership'
import type { Right } from '@/ledger/rights'
import type { Form, FormRules } from './forms'

declare module 'fastify' {
  interface FastifyContextConfig {
    needs?: Right | 'membership' | OperatorNeed
  }
  interface FastifyRequest {
    /** Whether the operator who asks may see figures, notes and phone numbers now. Only on routes for operators. */
    isUnlocked: boolean
  }
}

/** All that operators may do, or what they have to unlock first: whatever would lead round the mask. */
export type OperatorNeed = 'operator' | 'unlocked'

/** Routes are written with `serve`, in no other way. */
export type App = Omit<FastifyInstance, 'delete' | 'get' | 'patch' | 'post' | 'put'>

/** What the row of a request says under `Key`. */
type Row<Name extends RequestName, Key extends string> =
  Requests[Name] extends Record<Key, infer Value> ? Value : undefined

/** A description of exactly what the table of requests says. */
type Describes<Value, Description extends TSchema> = [Value, Static<Description>] extends [
  Static<Description>,
  Value,
]
  ? Description
  : never

/** A route says a rule where the row of its request has something for it, and nowhere else. */
type Where<Value, Rule> = [Value] extends [undefined] ? { [Key in keyof Rule]?: undefined } : Rule

/** What it takes to ask: in the book that the request names, or of an operator. */
type Needs<Name extends RequestName> = Name extends keyof InBooks
  ? { needs: Right | 'membership' }
  : Name extends keyof ForOperators
    ? { needs: OperatorNeed }
    : { needs?: undefined }

type Rules<Name extends RequestName, Body extends TSchema, Query extends TSchema> = {
  bodyLimit?: number
} & Needs<Name> &
  Where<
    Row<Name, 'body'> extends FormData ? undefined : Row<Name, 'body'>,
    {
      /** Describes the body. */
      takes: Describes<Row<Name, 'body'>, Body>
    }
  > &
  Where<
    Row<Name, 'body'> extends FormData ? FormData : undefined,
    {
      /** It takes a form, with files. */
      form: FormRules
    }
  > &
  Where<
    Row<Name, 'query'>,
    {
      /** Describes the query. */
      asks: Describes<Row<Name, 'query'>, Query>
    }
  > &
  Where<
    Row<Name, 'once'>,
    {
      /** It is done in one transaction. Whoever sends it again with the same key gets the answer of the first time. */
      once: true
    }
  >

type Asked<Name extends RequestName> = Omit<
  FastifyRequest,
  'body' | 'book' | 'isUnlocked' | 'params' | 'query'
> & {
  params: Record<NamesIn<Name>, string>
  body: Row<Name, 'body'> extends FormData ? Form : Row<Name, 'body'>
  query: Row<Name, 'query'>
} & (Name extends keyof InBooks ? { book: Membership } : unknown) &
  (Name extends keyof ForOperators ? { isUnlocked: boolean } : unknown)

/** For an answer that needs a status or a head of its own. */
export interface Reply<Given> {
  code: (status: number) => this
  header: (name: string, value: string | number) => this
  type: (contentType: string) => this
  send: (answer?: Given) => Sent
}

declare const SENT: unique symbol
interface Sent {
  [SENT]: true
}

/** What has to be done once is done without waiting for anything. */
type Answered<Name extends RequestName> =
  Row<Name, 'once'> extends true ? Answer<Name> : Answer<Name> | Sent | Promise<Answer<Name> | Sent>

/**
 * Answers a request of `src/protocol/requests.ts`:
 *
 *   serve(app, 'POST /api/budgets/set', { needs: 'edit', takes: BudgetSetRequest }, ({ book, body }) => …)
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
  { needs, takes: body, asks: querystring, once, form, bodyLimit }: Rules<Name, Body, Query>,
  handler: (request: Asked<Name>, reply: Reply<Answer<Name>>) => Answered<Name>,
) {
  const [method, url] = name.split(' ') as [HTTPMethods, string]
  const schema = { ...(body && { body }), ...(querystring && { querystring }) }
  app.route({ method, url, schema, bodyLimit, config: { needs, once, form }, handler: handler as never })
}
