import { bankBrands, popularBanks, type Bank } from '@/ui/brands/brands'

export const ANY_CATEGORY = '全部'

/** The banks that a search finds among all of them, else those of a category, else those that many people have. */
export function findBanks(search: string, category: string, expanded: boolean): readonly Bank[] {
  const words = search.trim().toLowerCase()
  if (words) {
    return bankBrands.filter(({ name, shortName, code, pinyin }) =>
      [name, shortName, code, pinyin].some((text) => text.toLowerCase().includes(words)),
    )
  }
  if (category && category !== ANY_CATEGORY) return bankBrands.filter((bank) => bank.category === category)
  return expanded ? bankBrands : popularBanks
}
