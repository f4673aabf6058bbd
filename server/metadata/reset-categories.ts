import { randomUUID } from 'node:crypto'
import { deepEqual } from '@/base/deep-equal'
import { STANDARD_EXPENSE_CATEGORIES } from '@/ledger/presets'
import type { CategoryRow } from '@/ledger/types'
import type { Journal } from '../journal/journal'

/**
 * Puts the standard expense categories in the place of a book's own, and says what became of those. Whatever bears the name
 * of a standard one stays the same category, so that its records and budgets stay with it.
 */
export function resetCategories(journal: Journal, bookId: string): string {
  const planned = new Set(journal.listLive('budget').map(({ category_id }) => category_id))
  const isPlanned = ({ id }: CategoryRow) => planned.has(id)
  const former = journal.listLive('category').filter(({ type }) => type === 'EXPENSE')
  const known = [...former.filter(isPlanned), ...former]

  const standard = STANDARD_EXPENSE_CATEGORIES.map((preset) => {
    const { id = randomUUID() } = known.find(({ name }) => name === preset.name) ?? {}
    return { ...preset, id, book_id: bookId }
  })
  const others = former.filter((category) => !standard.some(({ id }) => id === category.id))
  const kept = others.filter(isPlanned)
  const gone = others.filter((category) => !isPlanned(category))

  for (const category of gone) journal.write('category', 'DELETE', { ...category, is_deleted: 1 })
  const places = kept.map((category, index) => ({ ...category, sort_order: standard.length + index + 1 }))
  for (const category of [...standard, ...places]) {
    const present = former.find(({ id }) => id === category.id)
    if (!deepEqual(present, category)) journal.write('category', present ? 'UPDATE' : 'CREATE', category)
  }

  const made = standard.filter(({ id }) => !former.some((category) => category.id === id))
  const summary = `支出类别已重置为 ${standard.length} 项：沿用 ${standard.length - made.length} 项，新增 ${made.length} 项，移除 ${gone.length} 项。`
  return kept.length ? `${summary}另有 ${kept.length} 项因有预算而保留。` : summary
}
