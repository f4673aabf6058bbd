import { readonly, ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { showAppAlert } from './dialogs/dialogs'

/**
 * What the person does, one deed at a time. Why one was not done stands in an alert under the title `failed`, wherever
 * they are by then: nobody shall believe that it was. `otherwise` is for a failure without words of its own. Tells whether
 * it was done.
 */
export function useDeed(icon = '❌') {
  const busy = ref(false)

  async function attempt(failed: string, deed: () => Promise<unknown>, otherwise?: string): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    try {
      await deed()
      return true
    } catch (error) {
      void showAppAlert(sentenceOf(error, otherwise), failed, icon)
      return false
    } finally {
      busy.value = false
    }
  }

  return { busy: readonly(busy), attempt }
}
