import { STANDARD_EXPENSE_CATEGORIES } from '@/ledger/presets'
import type { CategoryRow } from '@/ledger/types'
import { getCachedCategories } from '@/link/metadata/entry-metadata'

/** Tags belong to the name of a category, whichever book it is in. */
export type NamedCategory = Pick<CategoryRow, 'name' | 'icon_key'>

/** For a book whose own categories are not known yet. */
const BUILTIN: Record<CategoryRow['type'], NamedCategory[]> = {
  EXPENSE: [
    ...STANDARD_EXPENSE_CATEGORIES,
    { name: '保险', icon_key: 'shield' },
    { name: '借款', icon_key: 'tag' },
    { name: 'Alot', icon_key: 'tag' },
  ],
  INCOME: [
    { name: '工资', icon_key: 'salary' },
    { name: '兼职', icon_key: 'parttime' },
    { name: '理财', icon_key: 'invest' },
    { name: '礼金', icon_key: 'gift' },
    { name: '其他', icon_key: 'other' },
  ],
}

export function listTagCategories(type: CategoryRow['type']): NamedCategory[] {
  const own = getCachedCategories(type)
  return own.length ? own : BUILTIN[type]
}
