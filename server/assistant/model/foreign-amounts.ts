import type { ModelMessage } from './complete'

const NUMBER = String.raw`\d[\d,]*(?:\.\d+)?`
const MONEY = new RegExp(
  `(?:[¥￥$€£₩]|\\b[A-Z]{3})\\s*(${NUMBER})|(${NUMBER})\\s*(万)?\\s*(?:元|块|日元|美元)`,
  'g',
)

const valueOf = (text: string) => Number(text.replaceAll(',', ''))

/** The amounts in an answer that stand in nothing that the model was told, as it has written them. */
export function foreignAmounts(answer: string, messages: ModelMessage[]): string[] {
  const told = messages.map(({ content }) => content).join('\n')
  const known = new Set(told.match(new RegExp(NUMBER, 'g'))?.map(valueOf))
  const foreign = [...answer.matchAll(MONEY)].filter(([, signed, named, tenThousands]) => {
    const value = valueOf(signed ?? named!) * (tenThousands ? 10_000 : 1)
    return !known.has(value)
  })
  return [...new Set(foreign.map(([written]) => written))]
}
