import { Type, type TSchema } from 'typebox'

// What descriptions are made of. In any of them `otherwise` is the sentence for a person whose request is not like it.

/** Ids are printable ASCII, so that every device and the database sort them alike. */
export const Id = Type.String({ pattern: '^[!-~]{1,255}$' })

/** In the main unit of the book's currency. As text it is exact. */
export const Amount = Type.Union([Type.String(), Type.Number()])

/** Older devices write 1 for true. */
export const Flag = Type.Union([Type.Boolean(), Type.Literal(0), Type.Literal(1)])

/** `YYYY-MM` */
export const Month = Type.String({ pattern: '^\\d{4}-(0[1-9]|1[0-2])$', otherwise: '月份无效' })

/** Yes or no as a number alone. */
export const ZeroOrOne = Type.Union([Type.Literal(0), Type.Literal(1)])

export const nullable = <Kind extends TSchema>(kind: Kind) => Type.Union([kind, Type.Null()])
