import { codeOf, Failure } from '@/base/failure'
import { createCategoryTag, deleteCategoryTag, resetDefaultTags } from '@/link/metadata/category-tag-requests'
import { REFUSED } from '@/link/requests/api-errors'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { getUserKey } from '@/platform/app-storage'
import { withPageLock } from '@/platform/page-lock'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'

// Changes of the quick tags wait here for the server, a queue for each user and book. All pages share it.

export interface TagChange {
  category: string
  tag: string
  remove: boolean
  token: string
  /** Back to the standard tags in every category. */
  reset?: true
}

const MOST_CHANGES = 1000

export function readCategoryTagQueue(key = queueKey()): TagChange[] {
  const queue: unknown = readJson(localStorage.getItem(key) ?? '[]')
  if (!Array.isArray(queue) || !queue.every(isTagChange)) {
    throw new Failure('待同步标签记录损坏，请保留本机数据后恢复')
  }
  return queue
}

/** Of the same category and tag only the newest change counts. */
export function enqueueCategoryTagChange(category: string, tag: string, remove: boolean) {
  return rewriteQueue(queueKey(), (queue) => {
    const others = queue.filter((change) => change.category !== category || change.tag !== tag)
    if (others.length >= MOST_CHANGES) throw new Failure('待同步标签过多，请联网同步后再添加')
    return [...others, { category, tag, remove, token: crypto.randomUUID() }]
  })
}

/** What waited before no longer matters. */
export function queueCategoryTagReset() {
  const reset: TagChange = { category: '', tag: '', remove: false, reset: true, token: crypto.randomUUID() }
  return rewriteQueue(queueKey(), () => [reset])
}

/** Sends what waits in the present book, oldest first, until everything is sent or the server can't be reached. */
export const flushCategoryTagQueue = coalesceRuns(async () => {
  const identity = captureIdentity()
  if (!navigator.onLine || !identity.bookId || identity.userId === 'guest') return
  const key = queueKey()
  await withPageLock(`${key}:sync`, async () => {
    while (isIdentityCurrent(identity)) {
      const [next] = readCategoryTagQueue(key)
      if (!next || !(await isSettled(next)) || !isIdentityCurrent(identity)) return
      await rewriteQueue(key, (queue) => queue.filter(({ token }) => token !== next.token))
    }
  })
})

/** A change that the server refuses for good is given up, so that those behind it get through. */
async function isSettled(change: TagChange): Promise<boolean> {
  try {
    await send(change)
    return true
  } catch (error) {
    const isRefused = codeOf(error) === REFUSED
    if (isRefused) console.warn('[Tags] 服务器不接受这项标签修改:', change)
    return isRefused
  }
}

function send({ category, tag, remove, reset }: TagChange) {
  if (reset) return resetDefaultTags()
  return remove ? deleteCategoryTag(category, tag) : createCategoryTag(category, tag)
}

const rewriteQueue = (key: string, rewrite: (queue: TagChange[]) => TagChange[]) =>
  withPageLock(`${key}:write`, () =>
    localStorage.setItem(key, JSON.stringify(rewrite(readCategoryTagQueue(key)))),
  )

const queueKey = () => `cq_pending_category_tags:u:${getUserKey()}:b:${getActiveBookId()}`

const isTagChange = (change: any) =>
  [change?.category, change?.tag, change?.token].every((text) => typeof text === 'string')

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
