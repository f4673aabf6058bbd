/*
 * Holds the side being shown, its categories, and the deeds on them. Each deed runs inside
 * `attempt` with its own title for a failure, and a toast follows only once the change has gone
 * through. Reading the list has its own `loading` and `unread`, apart from the `busy` of the
 * deeds.
 */
import { ref } from 'vue'
import type { CategoryRow } from '@/ledger/types'
import {
  createCategory,
  deleteCategory,
  reorderCategories,
  resetCategoriesToMaster,
  updateCategory,
} from '@/link/metadata/edit-entry-metadata'
import { fetchCategories, getCachedCategories } from '@/link/metadata/entry-metadata'
import { live } from '@/storage/live'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { orderAfterMove } from './order-after-move'

export type CategoryFields = Required<Pick<CategoryRow, 'name' | 'icon_key'>>

/** The categories of the open book, and what can be done to them. */
export function useCategories() {
  const type = ref<CategoryRow['type']>('EXPENSE')
  const categories = live(() => getCachedCategories(type.value))
  const {
    busy: loading,
    failure: unread,
    again: load,
  } = useAnswer(() => fetchCategories(), '类别暂时没有读到，请稍后再来看看。')
  const { busy, attempt } = useDeed()

  /** Without an `id` the category is a new one. */
  const save = (fields: CategoryFields, id?: string) =>
    attempt(id ? '修改失败' : '添加失败', async () => {
      // The side is given only to a new category; an update passes just the name and the icon.
      await (id ? updateCategory(id, fields) : createCategory({ ...fields, type: type.value }))
      const message = `类别「${fields.name}」已保存到本机，可立即使用，联网后同步。`
      showToast(message)
    })

  const remove = ({ id, name }: CategoryRow) =>
    attempt('删除失败', async () => {
      const question = `删除「${name}」后，本机不再提供此分类。账目金额保留，联网确认后解除历史分类关联；仍有预算的分类需先处理预算。`
      // Declining returns normally, so it ends without a toast and does not count as a failure.
      if (!(await showAppConfirm(question, '删除类别', '🗑️', '删除', '取消'))) return
      await deleteCategory(id)
      showToast('分类删除已保存到本机，联网后同步。')
    })

  // `place` counts within the side shown, and only ids of that side are sent: moving place 0 down
  // in `food, party` gives `party` 0 and `food` 1.
  const move = (place: number, step: 1 | -1) =>
    attempt('排序未保存', () => reorderCategories(orderAfterMove(categories.value, place, step)))

  const reset = () =>
    attempt('重置失败', async () => {
      const question = '确定将支出类别重置为官方标准的 24 项主数据吗？（既有记账流水将安全保留）'
      if (!(await showAppConfirm(question, '重置为主数据', '🗑️', '确认重置', '取消'))) return
      const { message } = await resetCategoriesToMaster()
      showToast(message)
    })

  return { type, categories, loading, unread, load, busy, save, remove, move, reset }
}
