/** What a month or a year would leave, if everything else went on as before, in whole units of the currency. */
export function forecastSavings(usualSpending: number, budget: number): number {
  const saved = Math.round(usualSpending - budget)
  // A budget above the usual spending still holds back a little.
  return saved > 0 ? saved : Math.max(0, Math.round(budget * 0.08))
}

/** The share of their income that a family did not spend: 0 to 100. */
export function financialHealthScore(income: bigint, expense: bigint): number {
  return income > expense ? Math.round(Number(((income - expense) * 1000n) / income) / 10) : 0
}
