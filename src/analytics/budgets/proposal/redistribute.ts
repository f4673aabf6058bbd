/**
 * Spreads an overall budget over its categories in whole tens, by the proportions of their former amounts. What rounding
 * leaves goes to the largest one. No category falls below ten, even where the sum then exceeds the budget.
 */
export function redistribute(overall: number, former: number[]): number[] {
  const total = former.reduce((sum, amount) => sum + amount, 0)
  const amounts = former.map((amount) => {
    const share = total > 0 ? (overall * amount) / total : overall / former.length
    return Math.max(10, Math.round(share / 10) * 10)
  })
  const remainder = Math.round(overall) - amounts.reduce((sum, amount) => sum + amount, 0)
  const largest = amounts.indexOf(Math.max(...amounts))
  return amounts.map((amount, index) => (index === largest ? Math.max(10, amount + remainder) : amount))
}
