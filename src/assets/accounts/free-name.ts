interface Card {
  isCredit: boolean
  lastDigits: string
}

/** A name that no account has yet: the bank's own, or else with what tells the card from the others. */
export function freeName(bank: string, { isCredit, lastDigits }: Card, taken: string[]): string {
  const names = [bank]
  if (isCredit) names.push(`${bank}信用卡`)
  if (lastDigits) names.push(`${bank} ${lastDigits}`)
  // One of these is free: there are more of them than accounts.
  names.push(...taken.map((_, index) => `${bank} ${index + 2}`))
  return names.find((name) => !taken.includes(name)) ?? bank
}
