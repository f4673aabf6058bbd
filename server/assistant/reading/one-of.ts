/** A pattern of alternatives that stand in a list with white space between them: oneOf`猫 狗 鱼(?!缸)`. */
export function oneOf({ raw }: TemplateStringsArray, ...parts: (string | RegExp)[]): RegExp {
  const list = String.raw({ raw }, ...parts.map((part) => (typeof part === 'string' ? part : part.source)))
  return new RegExp(`(?:${list.trim().split(/\s+/).join('|')})`, 'u')
}
