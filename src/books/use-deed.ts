import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'

/**
 * What the person does on a page, one deed at a time. Why one was not done stands under the title `failed`; `otherwise` is
 * for a failure without words of its own. Tells whether it was done.
 */
export function useDeed() {
  const { busy, failure, act } = useRequest()

  async function attempt(failed: string, deed: () => Promise<unknown>, otherwise?: string) {
    const isDone = await act(deed, otherwise)
    if (failure.value) void showAppAlert(failure.value, failed, '❌')
    return isDone
  }

  return { busy, attempt }
}
