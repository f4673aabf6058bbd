import { Type, type Static } from 'typebox'

const Words = Type.String({ pattern: '\\S', maxLength: 50, otherwise: '标签需为 1–50 个字符' })

/** A quick tag that a person has added to a category. */
export type CategoryTag = Static<typeof CategoryTag>
export const CategoryTag = Type.Object({ category_name: Words, tag: Words })

/** The quick tags by the name of their category. */
export type CategoryTags = Record<string, string[]>
