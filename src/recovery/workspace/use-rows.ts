/*
 * Keeps one page of rows in step with the book, the search words, the page number and the saved
 * state. A change in any of them gives up the search under way and starts another, which runs in
 * slices.
 */
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { finishInSlices, nextTurn } from '@/base/slices'
import { useDeed } from '@/ui/use-deed'
import { pageWorkspaceRows, type WorkspacePage } from './rows'
import type { WorkspaceState } from './store'
import type { WorkspaceHandle } from './workspace'

export const PAGE_SIZE = 20

/** The records that somebody looks at. A page stays until the next one has been found. */
export function useRows(
  workspace: Ref<WorkspaceHandle | undefined>,
  state: Ref<WorkspaceState>,
  bookId: Ref<string>,
) {
  const query = ref('')
  const page = ref(0)
  const rows = shallowRef<WorkspacePage>()
  // Runs at once, so the page is already 0 when the queued watcher below starts: new words typed
  // on page 3 search from row 0, not from row 60.
  watch([bookId, query], () => (page.value = 0), { flush: 'sync' })

  const { attempt, giveUp } = useDeed()
  onScopeDispose(giveUp)
  watch([workspace, state, bookId, query, page], ([handle, changed, id, words, index]) => {
    if (!handle) return
    giveUp()
    void attempt('账目读取失败', async (current) => {
      const search = pageWorkspaceRows(handle, changed, id, words, index * PAGE_SIZE, PAGE_SIZE)
      rows.value = await current(finishInSlices(search, () => current(nextTurn())))
    })
  })
  return { query, page, rows }
}
