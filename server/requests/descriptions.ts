import type { Static, TObject, TSchema } from 'typebox'
import { Compile } from 'typebox/compile'
import type { TLocalizedValidationError } from 'typebox/error'
import { Refusal } from './refusal'
import type { App } from './serve'

// What is compared with its description stays as it was sent, with whatever else it holds.

/** Lets only requests that are like the `schema` of a route through to its handler. */
export function checkRequests(app: App) {
  app.setValidatorCompiler<TSchema>(({ schema, httpPart }) => {
    const description = Compile(schema)
    return (sent) => {
      const value = httpPart === 'querystring' ? readQuery(schema as TObject, sent) : sent
      if (description.Check(value)) return { value }
      return { error: refuse(schema, description.Errors(value)[0]!) }
    }
  })
}

/** For what is judged outside of a route. */
export function isLike<Description extends TSchema>(schema: Description) {
  const description = Compile(schema)
  return (value: unknown): value is Static<Description> => description.Check(value)
}

/** A query is all text: digits stand for a number where one is asked for, and an empty value for none. */
function readQuery({ properties }: TObject, query: Record<string, string | string[]>) {
  const read = (name: string, value: string | string[]) => {
    const { type } = (properties[name] ?? {}) as { type?: string }
    return type === 'integer' && /^\d{1,15}$/.test(String(value)) ? Number(value) : value
  }
  const given = Object.entries(query).filter(([, value]) => value !== '')
  return Object.fromEntries(given.map(([name, value]) => [name, read(name, value)]))
}

/** What a person can mend has a sentence in its description (`otherwise`). Anything else is the sender's mistake. */
function refuse(schema: TSchema, fault: TLocalizedValidationError): Refusal {
  const missing = fault.keyword === 'required' ? fault.params.requiredProperties.slice(0, 1) : []
  const path = [...stepsOf(fault.schemaPath), ...missing.flatMap((name) => ['properties', name])]
  let part = schema as Record<string, any> | undefined
  let sentence = part?.otherwise
  for (const step of path) {
    part = part?.[step]
    sentence = part?.otherwise ?? sentence
  }
  if (sentence) return new Refusal(422, sentence)
  const name = [...stepsOf(fault.instancePath), ...missing].join('.')
  return new Refusal(400, name ? `参数 ${name} 无效` : '请求格式不正确')
}

const stepsOf = (pointer: string) => pointer.split('/').slice(1)
