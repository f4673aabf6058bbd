import type { CategoryRow } from '../types'
import { CLUES } from './clues'
import { MERCHANT_KEYWORDS } from './merchant-keywords'

/** Who was there, where a ride led or a shop is, how it was paid, and what lowered the price, say nothing of what was paid for. */
const ASIDE =
  /[(（][^()（）]*店[)）]|手机银行|(?:微信|支付宝)(?=转账)|[减抵]\S{0,4}红包|红包抵\S*|会员价|[和跟与陪带](?:着|了)?(?:孩子|宝宝|娃|爸|妈|老人|长辈|亲友)+|(?<=车|铁|交|的|票)(?:去|到|回)\S*/g

const MERCHANTS = MERCHANT_KEYWORDS.map(([category, keywords]) => ({
  category,
  keywords: keywords.toLowerCase().split(' '),
}))

/**
 * The category that the words of an expense or an income name, or lead to: those of a person, of a payment app or of a bank.
 * Nothing when no word tells.
 */
export function findCategory(
  words: string,
  type: CategoryRow['type'],
  categories: CategoryRow[],
): CategoryRow | undefined {
  const text = words.toLowerCase().replace(ASIDE, ' ')
  const ofType = categories.filter((category) => category.type === type)
  const own = ofType
    .map((row) => ({ word: row.name.toLowerCase(), row, isName: 1 }))
    .filter(({ word }) => word && text.includes(word))
  const known = CLUES.filter(({ word }) => text.includes(word)).flatMap(({ word, category }) => {
    // 退款 and 卖 are other incomes, but no word leads to other expenses.
    const row = type === 'EXPENSE' && category.startsWith('其他') ? undefined : ownCategory(category, ofType)
    return row ? { word, row, isName: 0 } : []
  })
  // The longest word says most; of several, the last: 超市买菜 is 买菜.
  const [best] = [...own, ...known].sort(
    (a, b) =>
      b.word.length - a.word.length ||
      b.isName - a.isName ||
      text.lastIndexOf(b.word) - text.lastIndexOf(a.word),
  )
  const byMerchant = type === 'EXPENSE' ? ofMerchant(text, ofType) : undefined
  // A single character is a weak clue: 吃 in 小吃街的鞋.
  if (best && (best.word.length > 1 || !byMerchant)) return best.row
  // Whoever bought what no word names went shopping.
  return byMerchant ?? (type === 'EXPENSE' && text.includes('买') ? ownCategory('购物', ofType) : undefined)
}

function ofMerchant(text: string, categories: CategoryRow[]): CategoryRow | undefined {
  for (const { category, keywords } of MERCHANTS) {
    const own = keywords.some((keyword) => text.includes(keyword)) && ownCategory(category, categories)
    if (own) return own
  }
  return undefined
}

/** What a book calls one of our categories: 餐饮 may be 餐饮美食 there, or the other way round. */
export function ownCategory(standard: string, categories: CategoryRow[]): CategoryRow | undefined {
  return (
    categories.find(({ name }) => name === standard) ??
    categories.find(({ name }) => name && (name.includes(standard) || standard.includes(name)))
  )
}
