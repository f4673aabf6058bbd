import { Type, type Static } from 'typebox'

/** Asks for the charts of a period; `AnalyticsReport` is the answer. */
export type AnalyticsQuestion = Static<typeof AnalyticsQuestion>
export const AnalyticsQuestion = Type.Object({
  type: Type.Optional(Type.Enum(['EXPENSE', 'INCOME'], { otherwise: '收支类型无效' })),
  period: Type.Optional(Type.Enum(['day', 'week', 'month', 'year', 'custom'], { otherwise: '统计周期无效' })),
  /** Any day of the period. */
  target_date: Type.Optional(Type.String()),
  /** The first and the last day of a custom one. */
  start_date: Type.Optional(Type.String()),
  end_date: Type.Optional(Type.String()),
})
