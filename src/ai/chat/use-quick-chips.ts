import { onScopeDispose, shallowRef } from 'vue'
import { aiPromptSuggestions } from '@/ledger/assistant/prompt-suggestions'
import { formatLocalDate } from '@/ledger/calendar'
import { fetchAiPrompts } from '@/link/assistant/assistant'
import { createDisposables } from '@/platform/disposables'
import { getActiveBookId } from '@/storage/active-book'
import { useRequest } from '@/ui/use-request'

const MINUTE = 60_000

/** What the person can ask with a tap: questions that the device knows, until the server has some about the book. */
export function useQuickChips() {
  const { busy: loadingChips, ask } = useRequest()
  const quickChips = shallowRef(aiPromptSuggestions())
  let variant = 0
  let today = formatLocalDate()

  const loadQuickChips = () =>
    ask(async (current) => {
      const answer = await current(fetchAiPrompts(getActiveBookId(), variant))
      if (answer?.quick_chips?.length) quickChips.value = answer.quick_chips
    })

  function changeChips() {
    variant++
    void loadQuickChips()
  }

  /** The page may stay open over midnight, and the questions name months. */
  function watchLocalDate() {
    if (document.hidden || formatLocalDate() === today) return
    today = formatLocalDate()
    quickChips.value = aiPromptSuggestions()
    void loadQuickChips()
  }

  const { on, interval, dispose } = createDisposables()
  on(window, 'focus', watchLocalDate)
  on(document, 'visibilitychange', watchLocalDate)
  interval(watchLocalDate, MINUTE)
  onScopeDispose(dispose)

  return { quickChips, loadingChips, loadQuickChips, changeChips }
}
