import { showAppAlert } from './dialogs/dialogs'
import { useRequest, type Current } from './use-request'

/**
 * What the person does on a page, one deed at a time. Why one was not done stands under the title `failed`; `otherwise` is
 * for a failure without words of its own. Tells whether it was done.
 */
export function useDeed(icon = '❌') {
  const { busy, failure, act } = useRequest()

  async function attempt(failed: string, deed: (current: Current) => Promise<unknown>, otherwise?: string) {
    const isDone = await act(deed, otherwise)
    if (failure.value) void showAppAlert(failure.value, failed, icon)
    return isDone
  }

  return { busy, attempt }
}
