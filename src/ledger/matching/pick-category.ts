import { entryTypeOf } from '../capture/capture'
import type { CategoryRow } from '../types'
import { findCategory } from './find-category'

type Type = CategoryRow['type']

const CATCH_ALL = ['其他支出', '其他收入', '其他', '未分类']

/** Where a book keeps what no word tells of, if it has a place for it. */
export const catchAllCategory = (type: Type, categories: CategoryRow[]) =>
  categories.find((category) => category.type === type && CATCH_ALL.includes(category.name))

/** Somewhere everything is booked. */
export const otherCategory = (type: Type, categories: CategoryRow[]) =>
  catchAllCategory(type, categories) ?? usualCategory(type, categories)

/** Most of what was spent was spent in a shop. */
function usualCategory(type: Type, categories: CategoryRow[]): CategoryRow | undefined {
  const ofType = categories.filter((category) => category.type === type)
  const shopping = [/购物/, /百货|日用|日常/].map((words) => ofType.find(({ name }) => words.test(name)))
  return (type === 'EXPENSE' && shopping.find(Boolean)) || ofType[0]
}

/** The category of a captured payment. Of money that came in on a card, no bank tells what it was for. */
export function pickCaptureCategory(
  merchant: string,
  kind: string | undefined,
  categories: CategoryRow[],
  bank = false,
): CategoryRow | undefined {
  const type = entryTypeOf(kind)
  const offered = categories.filter(({ id }) => id)
  const found = bank && type === 'INCOME' ? undefined : findCategory(merchant, type, offered)
  if (found) return found
  return bank || type === 'INCOME' ? otherCategory(type, offered) : usualCategory(type, offered)
}
