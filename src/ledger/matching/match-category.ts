import type { CategoryRow } from '../types'
import { MERCHANT_KEYWORDS } from './merchant-keywords'

const RULES = MERCHANT_KEYWORDS.map(([name, keywords]) => ({
  name,
  keywords: keywords.toLowerCase().split(' '),
}))

/** The category of an expense, by the words in its merchant's name. Books have names of their own for the same things. */
export function matchMerchantCategory(merchant: string, categories: CategoryRow[]): CategoryRow | undefined {
  const text = merchant.toLowerCase()
  for (const rule of RULES) {
    if (!rule.keywords.some((keyword) => text.includes(keyword))) continue
    const category = categories.find(
      ({ name, type }) => name && type !== 'INCOME' && (name.includes(rule.name) || rule.name.includes(name)),
    )
    if (category) return category
  }
  return undefined
}
