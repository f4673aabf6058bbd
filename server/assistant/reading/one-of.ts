/** A pattern of alternatives that stand in a list with white space between them: oneOf`猫 狗 鱼(?!缸)`. */
export const oneOf = ({ raw }: TemplateStringsArray, ...parts: string[]) =>
  new RegExp(
    `(?:${String.raw({ raw }, ...parts)
      .trim()
      .replaceAll(/\s+/g, '|')})`,
    'u',
  )
