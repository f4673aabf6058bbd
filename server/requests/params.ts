import { Type } from 'typebox'

/** For a path that names one thing: `/api/budgets/:id`. */
export const ById = Type.Object({ id: Type.String() })
