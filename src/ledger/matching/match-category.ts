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

/** The category of an expense, whatever its merchant's name says. */
export function guessCategoryByMerchant(
  merchant: string,
  categories: CategoryRow[],
): CategoryRow | undefined {
  const spending = categories.filter(({ type }) => type !== 'INCOME')
  return (
    matchMerchantCategory(merchant, spending) ??
    spending.find(({ name }) => name.includes('购物')) ??
    spending.find(({ name }) => /百货|日用|日常/.test(name)) ??
    spending[0] ??
    categories[0]
  )
}

const CATCH_ALL = ['其他支出', '其他收入', '其他', '未分类']

/** The category of a captured payment. Of money that came in, or moved on a card, the name doesn't tell what it was for. */
export function pickCaptureCategory(
  merchant: string,
  kind: string | undefined,
  categories: CategoryRow[],
  bank = false,
): CategoryRow | undefined {
  const type = kind === 'EXPENSE' ? 'EXPENSE' : 'INCOME'
  const fitting = categories.filter((category) => category.id && category.type === type)
  const isUntold = type === 'INCOME' || bank
  const catchAll = isUntold ? fitting.find(({ name }) => CATCH_ALL.includes(name)) : undefined
  if (catchAll) return catchAll
  return type === 'INCOME' ? fitting[0] : guessCategoryByMerchant(merchant, fitting)
}
