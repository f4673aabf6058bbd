import { onScopeDispose, ref, shallowRef } from 'vue'
import { aiPromptSuggestions } from '@/ledger/assistant/prompt-suggestions'
import { formatLocalDate } from '@/ledger/calendar'
import { fetchAiPrompts } from '@/link/assistant/assistant'
import { createDisposables } from '@/platform/disposables'
import { getActiveBookId } from '@/storage/active-book'
import { useAnswer } from '@/ui/use-answer'

const MINUTE = 60_000

/** What the person can ask with a tap: questions that the device knows, until the server has some about the book. */
export function useQuickChips() {
  const quickChips = shallowRef(aiPromptSuggestions())
  const variant = ref(0)
  let today = formatLocalDate()

  const { busy: loadingChips, again: loadQuickChips } = useAnswer(async () => {
    const told = await fetchAiPrompts(getActiveBookId(), variant.value)
    if (told?.quick_chips?.length) quickChips.value = told.quick_chips
  })

  const changeChips = () => variant.value++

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
