import { Refusal } from './refusal'

/** The text under a name in a request's body or query; empty when there is none. */
export function textField(source: unknown, name: string): string {
  const value = (source as Record<string, unknown> | null | undefined)?.[name]
  return typeof value === 'string' ? value : ''
}

/** A whole number in the query. */
export function numberField(query: unknown, name: string, fallback: number): number {
  const text = textField(query, name)
  if (!text) return fallback
  if (!/^\d{1,15}$/.test(text)) throw new Refusal(400, `参数 ${name} 无效`)
  return Number(text)
}
