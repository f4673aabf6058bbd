/*
 * Turns the rows of the bank and special brand tables into complete brands, and derives the code
 * lookup, the popular banks and the tab counts from them. All of this happens once, while the
 * module loads, so the order of the constants matters: the lookup needs the finished bank list,
 * and the popular banks need the lookup.
 */
import type { LucideIcon } from '@lucide/vue'
import { rgb } from '@/ledger/skins/contrast'
import { BANKS, type BankRow } from './banks'
import { ANY_CARD, SPECIAL_BRANDS, type SpecialBrandRow } from './special-brands'

/** A bank, a wallet, or a kind of money. */
export interface BankBrand {
  id: string
  name: string
  shortName: string
  bgColor: string
  textColor: string
  /** What stands on the tile: a character or a drawing, never a logo. */
  sign: string | LucideIcon
}

export interface Bank extends BankBrand {
  code: string
  category: BankCategory
  /** Words to search by. */
  pinyin: string
}

type BankCategory = keyof typeof BANKS

/**
 * The type demands a key for each category of the bank table. The order of the entries is also the
 * order of the tabs.
 */
const CATEGORY_KEYS: Record<BankCategory, string> = {
  国有大行: 'STATE',
  全国股份制: 'JOINT',
  城市商业银行: 'CITY',
  农商农信: 'RURAL',
  外资与其它: 'OTHER',
}
const CATEGORIES = Object.keys(CATEGORY_KEYS) as BankCategory[]

/**
 * Codes divided by single spaces, in the order in which popularBanks lists them.
 */
const POPULAR =
  'ICBC CCB ABC BOC COMM PSBC CMB SPDB CITIC CMBC CEB GDB SPABANK CIB HXBANK BJBANK SHBANK JSBANK NBBANK NJCB'

/** By id. */
export const bankBrands: readonly Bank[] = CATEGORIES.flatMap((category) =>
  BANKS[category].map((row) => describeBank(row, category)),
).sort((a, b) => (a.id < b.id ? -1 : 1))

const banksByCode = new Map(bankBrands.map((bank) => [bank.code.toUpperCase(), bank]))

/** The bank of a code, in capitals or not. */
export const findBank = (code: string) => banksByCode.get(code.toUpperCase())

/**
 * A code without a bank yields an empty array, which flatMap drops, so the list holds no gaps.
 */
export const popularBanks = POPULAR.split(' ').flatMap((code) => findBank(code) ?? [])

export const bankCategoryTabs = [
  { key: 'ALL', name: '全部', count: bankBrands.length },
  ...CATEGORIES.map((name) => ({ key: CATEGORY_KEYS[name], name, count: BANKS[name].length })),
]

export const specialBrands = SPECIAL_BRANDS.map(describeSpecial)
export const anyCard = describeSpecial(ANY_CARD)

function describeBank(row: BankRow, category: BankCategory): Bank {
  // A row may end early: the short name then falls back to the full name, and the sign to the
  // first character of the short name.
  const [code, name, bgColor, pinyin, shortName = name, sign = shortName.slice(0, 1)] = row
  const id = code.toLowerCase()
  return { id, code, name, shortName, category, bgColor, textColor: textOn(bgColor), pinyin, sign }
}

function describeSpecial([id, name, shortName, bgColor, sign, words]: SpecialBrandRow) {
  return { id, name, shortName, bgColor, textColor: textOn(bgColor), sign, words }
}

/** White, but on yellow. */
function textOn(colour: string) {
  const [red = 0, green = 0, blue = 0] = rgb(colour)
  // With channels from 0 to 255, #FFD100 gives 76.5 + 125.4 + 0 = 201.9 and gets dark text, while
  // #07C160 gives 127.5 and gets white.
  return 0.3 * red + 0.6 * green + 0.1 * blue > 180 ? '#222222' : '#FFFFFF'
}
