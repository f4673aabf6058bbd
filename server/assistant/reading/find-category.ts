import { matchMerchantCategory, pickCaptureCategory } from '@/ledger/matching/match-category'
import type { CategoryRow } from '@/ledger/types'
import { CLUES } from './clues'

/** Who was there, where a ride led, and what lowered the price, say nothing of what was paid for. */
const ASIDE =
  /[减抵]\S{0,4}红包|红包抵\S*|会员价|[和跟与陪带](?:着|了)?(?:孩子|宝宝|娃|爸|妈|老人|长辈|亲友)+|(?<=车|铁|交|的|票)(?:去|到|回)\S*/g

/** The category that the words of an expense or an income name, or lead to. */
export function findCategory(
  words: string,
  type: CategoryRow['type'],
  categories: CategoryRow[],
): CategoryRow | undefined {
  const text = words.toLowerCase().replace(ASIDE, ' ')
  const ofType = categories.filter((category) => category.type === type)
  const named = ofType.map((category) => ({ word: category.name.toLowerCase(), category, isName: 1 }))
  const byName = new Map(ofType.map((category) => [category.name, category]))
  const known = CLUES.flatMap(({ word, category }) => {
    const row = byName.get(category)
    return row ? [{ word, category: row, isName: 0 }] : []
  })
  const [best] = [...named, ...known]
    .filter(({ word }) => word && text.includes(word))
    // The longest word says most; of several, the last: 超市买菜 is 买菜.
    .sort(
      (a, b) =>
        b.word.length - a.word.length ||
        b.isName - a.isName ||
        text.lastIndexOf(b.word) - text.lastIndexOf(a.word),
    )
  const byMerchant = type === 'EXPENSE' ? matchMerchantCategory(text, ofType) : undefined
  // A single character is a weak clue: 吃 in 小吃街的鞋.
  return best && (best.word.length > 1 || !byMerchant) ? best.category : (byMerchant ?? best?.category)
}

/** Where something is booked that no word tells of. */
export const otherCategory = (type: CategoryRow['type'], categories: CategoryRow[]) =>
  pickCaptureCategory('', type, categories, true)
