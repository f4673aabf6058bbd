import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'

/** What the person does on a page, one deed at a time. Why one was not done stands under the title `failed`. */
export function useDeed() {
  const { busy, failure, act } = useRequest()

  async function attempt(failed: string, deed: () => Promise<unknown>) {
    await act(deed)
    if (failure.value) void showAppAlert(failure.value, failed, '❌')
  }

  return { busy, attempt }
}
