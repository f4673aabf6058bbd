import { BANK_KEYWORDS } from './bank-keywords'
import { anyCard, bankBrands, findBank, specialBrands, type BankBrand } from './brands'

/** The longest names first, so that none is taken for another one inside it. */
const banksByNameLength = [...bankBrands].sort((a, b) => b.name.length - a.name.length)

/** Whose account this is, as far as its name and its type tell. The type may also be the code of a bank. */
export function resolveAccountBrand(name?: string | null, type?: string | null): BankBrand {
  const text = name?.trim().toLowerCase() ?? ''
  const kind = type?.trim().toLowerCase() ?? ''
  return (
    specialBrands.find(({ id, words }) => kind === id || words.some((word) => text.includes(word))) ??
    findBank(kind) ??
    findBank(text) ??
    findBank(BANK_KEYWORDS.find(([, ...words]) => words.some((word) => text.includes(word)))?.[0] ?? '') ??
    banksByNameLength.find((bank) => text.includes(bank.name) || text.includes(bank.shortName)) ??
    anyCard
  )
}
