/** How much of a bar of two parts is income, in percent. Without either, both halves are alike. */
export const incomePercent = (income: number, expense: number) =>
  income + expense > 0 ? Math.round((income / (income + expense)) * 100) : 50

const LOWEST_BAR = 10
/** Above the bars there is room for what they mean. */
const HIGHEST_BAR = 65

/** The height of an hour's bar, in percent of the chart. A quiet hour is still seen beside a busy one. */
export function calcHourlyBarHeight(count: number, max: number): number {
  if (count <= 0) return 0
  const height = Math.round(Math.sqrt(count / max) * HIGHEST_BAR)
  return Math.min(HIGHEST_BAR, Math.max(LOWEST_BAR, height))
}
