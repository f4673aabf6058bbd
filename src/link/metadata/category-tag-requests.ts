import { Failure } from '@/base/failure'
import type { CategoryTag, CategoryTags } from '@/protocol/tags'
import { withQuery } from '../requests/addresses'
import { askServer, get, post, remove, within, type ServerRequest } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'

const CHANGE_WITHIN_MS = 15_000

/** Refusals that may turn into a yes later. */
const PASSING = [401, 408, 429]

export const fetchAllTags = () =>
  askServer<CategoryTags>(bookFetch, get('/api/categories/tags/all'), '获取标签失败')

export const createCategoryTag = (category_name: string, tag: string) =>
  change(post<CategoryTag>('/api/categories/tags/add', { category_name, tag }), '添加标签失败')

export function deleteCategoryTag(category_name: string, tag: string) {
  const path = withQuery<CategoryTag>('/api/categories/tags/remove', { category_name, tag })
  return change(remove(path), '删除标签失败')
}

export const resetDefaultTags = () => change(post('/api/categories/tags/reset-default'), '恢复标准标签失败')

/** What the server will never take fails with the code `REFUSED`. */
const change = (request: ServerRequest, sentence: string) =>
  askServer(bookFetch, within(CHANGE_WITHIN_MS, request), ({ status }) => {
    if (status >= 500 || PASSING.includes(status)) return sentence
    throw new Failure(sentence, { code: 'REFUSED' })
  })
