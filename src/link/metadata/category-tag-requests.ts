import { Failure } from '@/ledger/failure'
import { withQuery } from '../requests/addresses'
import { endpoint, get, post, type EndpointRequest } from '../requests/endpoint'

const CHANGE_WITHIN_MS = 15_000

/** Refusals that may turn into a yes later. */
const PASSING = [401, 408, 429]

/** What the server will never take fails with the code `REFUSED`. */
const refusedWith = (sentence: string) => async (reply: Response) => {
  if (reply.status >= 500 || PASSING.includes(reply.status)) return sentence
  throw new Failure(sentence, { code: 'REFUSED' })
}

export const fetchAllTags = endpoint(() => get('/api/categories/tags/all'), '获取标签失败')

export const createCategoryTag = endpoint(
  (category_name: string, tag: string) => soon(post('/api/categories/tags/add', { category_name, tag })),
  refusedWith('添加标签失败'),
)

export const deleteCategoryTag = endpoint(
  (category_name: string, tag: string) =>
    soon({ method: 'DELETE', path: withQuery('/api/categories/tags/remove', { category_name, tag }) }),
  refusedWith('删除标签失败'),
)

export const resetDefaultTags = endpoint(
  () => soon(post('/api/categories/tags/reset-default')),
  refusedWith('恢复标准标签失败'),
)

function soon(request: EndpointRequest): EndpointRequest {
  return { ...request, signal: AbortSignal.timeout(CHANGE_WITHIN_MS) }
}
