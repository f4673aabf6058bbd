/*
 * Searches the works of all authors, tries one on in the studio and sends the operator's decision.
 * `filters` are what is chosen and typed, while `question` is what was last asked: `search` copies
 * one into the other, at once for a state and after a pause for a keyword. A decision reloads this
 * list and calls the caller's `again`.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import { createDisposables } from '@/platform/disposables'
import type { SkinDecision, SkinReviewsQuestion } from '@/protocol/console/skin-reviews'
import type { Studio } from '@/skins/studio/use-studio'
import { fetchPackage } from '@/skins/studio/works/use-works'
import { useAnswer } from '@/ui/use-answer'
import { kept } from '../kept'
import { useLasting } from '../privacy/use-lasting'

/** After the last key. */
const TYPING_ENDS = 300

/**
 * Kept outside `useReviews`, so that filters and unsent notes don't belong to a single call of it.
 */
const useFilters = kept(() =>
  reactive({ state: 'all' as NonNullable<SkinReviewsQuestion['state']>, keyword: '' }),
)
/** By the id of the work. */
const useNotes = kept(() => reactive<Record<string, string>>({}))

export type Reviews = ReturnType<typeof useReviews>

/** The works of all authors, and what an operator decides about them. */
export function useReviews(studio: Studio, again: () => unknown) {
  const filters = useFilters()
  const notes = useNotes()
  const question = shallowRef<SkinReviewsQuestion>({})
  const { timeout, dispose } = createDisposables()
  let typing: ReturnType<typeof timeout>
  onScopeDispose(dispose)

  function search(page = 1) {
    clearTimeout(typing)
    const { state, keyword } = filters
    question.value = { page, page_size: 20, state, keyword: keyword.trim() }
  }

  // Fills the empty `question` before `useAnswer` below is set up with it; `page` relies on its
  // number, too.
  search()
  watch(
    () => filters.state,
    () => search(),
  )
  watch(
    () => filters.keyword,
    () => {
      // Each key starts the pause anew, so a quickly typed word is searched for once.
      clearTimeout(typing)
      typing = timeout(search, TYPING_ENDS)
    },
  )

  const list = useAnswer((signal) =>
    ask('GET /api/admin/skin-studio/packages', { query: question.value }, '作品列表读取失败，请重试', {
      signal,
    }),
  )
  const last = useLasting(list.answer)

  const opened = ref('')

  /** Puts a work on the phone beside the list, and opens its row: nobody shall let in another one than they see. */
  const tryOn = (id: string) =>
    studio.look('下载预览', async (current) => {
      opened.value = id
      studio.candidate = await current(fetchPackage(id))
      return '已载入预览，尚未改变当前装扮。'
    })

  const decide = (id: string, action: SkinDecision['action']) =>
    studio.run('审核作品', async () => {
      const sent = { id, body: { action, note: notes[id] ?? '' } }
      const answer = ask('POST /api/admin/skin-studio/packages/:id/review', sent, '皮肤操作失败')
      // Both lists are asked for anew even if the decision was refused. A refusal then skips the
      // next two lines: the row stays open and the note is still there.
      await answer.finally(() => Promise.all([list.again(), again()]))
      opened.value = ''
      delete notes[id]
    })

  return reactive({
    filters,
    notes,
    works: computed(() => last.value?.data),
    total: computed(() => last.value?.total ?? 0),
    pages: computed(() => last.value?.total_pages ?? 1),
    // With the last work of the last page, that page goes.
    page: computed({
      // On page 3 of 3, when the answer now counts 2 pages, this gives 2. Before the first answer,
      // Infinity leaves the asked page as it is.
      get: () => Math.min(question.value.page!, last.value?.total_pages ?? Infinity),
      set: search,
    }),
    busy: list.busy,
    failure: list.failure,
    again: list.again,
    opened,
    open: (id: string) => (opened.value = id),
    tryOn,
    decide,
  })
}
