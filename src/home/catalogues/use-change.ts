import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useRequest, type Current } from '@/ui/use-request'

/** Changes that are made one at a time. Each tells whether it was done; if not, the person reads why. */
export function useChange() {
  const { busy, failure, act } = useRequest()

  async function change(what: string, work: (current: Current) => Promise<unknown>) {
    const isDone = await act(work, '请稍后重试')
    if (failure.value) void showAppAlert(`${what}失败: ${failure.value}`, '操作失败', '❌')
    return isDone
  }

  async function reorder(work: () => Promise<unknown>) {
    await act(work, '请稍后重试')
    if (failure.value) void showAppAlert(failure.value, '排序未保存', '❌')
  }

  return { busy, change, reorder }
}

/** What stands where after one entry has moved a place up or down. */
export function orderAfterMove(entries: { id: string }[], place: number, step: 1 | -1) {
  const ids = entries.map(({ id }) => id)
  const [moved] = ids.splice(place, 1)
  ids.splice(place + step, 0, moved!)
  return ids.map((id, sort_order) => ({ id, sort_order }))
}
