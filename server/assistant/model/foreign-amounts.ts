import type { ModelMessage } from './complete'

/** From its first figure on, since a model may write a million of them. */
const NUMBER = String.raw`(?<!\d,?)\d+(?:,\d+)*(?:\.\d+)?`
const MONEY = new RegExp(
  String.raw`(?:[¥￥$€£₩]|\b[A-Z]{3})\s*(${NUMBER})|(${NUMBER})\s{0,3}(万)?\s{0,3}(?:元|块|日元|美元)`,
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
