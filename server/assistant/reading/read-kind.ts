import { Failure } from '@/base/failure'
import { findCategory } from '@/ledger/matching/find-category'
import { otherCategory } from '@/ledger/matching/pick-category'
import type { CategoryRow } from '@/ledger/types'
import { tidyNotes } from './notes'
import { readPurpose } from './purpose'
import { WHERE_ELSE } from './questions'

/** Whether something was spent or earned, and on what. */
export interface Kind {
  type: CategoryRow['type']
  category?: CategoryRow
  isGuess: boolean
}

/** 妈妈给了我 500 买菜, 大姑给了孩子 300 买衣服; the amount is a blank. */
const GIVEN = /(?<![买做])给了?我们? (?!打)|[爷奶公婆姥叔婶伯姨姑舅]给了(?:孩子|宝宝|娃|儿子|女儿) /

/** `words` are those about the thing itself; `told` is all that was said of it. */
export function readKind(words: string, told: string, categories: CategoryRow[]): Kind {
  // 转账 says how it was paid, not what for. 早 8 午 15 are meals, and in 加了 200 块油 the amount parts a word.
  const thing = words
    .replaceAll('转账', '')
    .replace(/^\s*[早午晚]\s*$/, '$&餐')
    .replace(/加了\s*油/, '加油')
  const spentOn = findCategory(thing, 'EXPENSE', categories)
  const purpose = GIVEN.test(told)
    ? 'INCOME'
    : readPurpose(told.replace(/\s+|《[^》]*》/g, ''), Boolean(spentOn))
  const elsewhere = purpose && WHERE_ELSE[purpose]
  if (elsewhere) throw new Failure(elsewhere)

  const earnedAs = findCategory(words, 'INCOME', categories)
  const isNamed = earnedAs && !earnedAs.name.startsWith('其他') && words.includes(earnedAs.name)
  const isEarned = purpose === 'INCOME' || (!purpose && isNamed && (!spentOn || !tidyNotes(words, earnedAs)))
  const type = isEarned ? 'INCOME' : 'EXPENSE'
  const found = isEarned ? earnedAs : spentOn
  return { type, category: found ?? otherCategory(type, categories), isGuess: !found }
}
