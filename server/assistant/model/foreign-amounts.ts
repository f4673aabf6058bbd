const NUMBER = String.raw`\d[\d,]*(?:\.\d+)?`
const MONEY = new RegExp(
  `(?:[¥￥$€£₩]|\\b[A-Z]{3})\\s*(${NUMBER})|(${NUMBER})\\s*(万)?\\s*(?:元|块|日元|美元)`,
  'g',
)

const valueOf = (text: string) => Number(text.replaceAll(',', ''))

/** The amounts in an answer that stand in nothing that was told before, as they are written there. */
export function foreignAmounts(answer: string, told: string[]): string[] {
  const known = new Set(told.join('\n').match(new RegExp(NUMBER, 'g'))?.map(valueOf))
  const foreign = [...answer.matchAll(MONEY)].filter(([, signed, named, tenThousands]) => {
    const value = valueOf(signed ?? named!) * (tenThousands ? 10_000 : 1)
    return !known.has(value)
  })
  return [...new Set(foreign.map(([written]) => written))]
}
