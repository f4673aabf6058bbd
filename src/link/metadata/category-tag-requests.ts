import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'

export const fetchAllTags = () =>
  ask('GET /api/categories/tags/all', { book_id: getActiveBookId() }, '获取标签失败')

export const createCategoryTag = (category_name: string, tag: string) =>
  ask(
    'POST /api/categories/tags/add',
    { book_id: getActiveBookId(), body: { category_name, tag } },
    '添加标签失败',
  )

export const deleteCategoryTag = (category_name: string, tag: string) =>
  ask(
    'DELETE /api/categories/tags/remove',
    { book_id: getActiveBookId(), query: { category_name, tag } },
    '删除标签失败',
  )

export const resetDefaultTags = () =>
  ask('POST /api/categories/tags/reset-default', { book_id: getActiveBookId() }, '恢复标准标签失败')
