/*
 * Reads the capability routes and exposes their items, which are undefined until an answer is
 * there.
 */
import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import { useAnswer } from '@/ui/use-answer'

/** Which model does what. */
export function useRoutes() {
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/v1/admin/ai/routes', {}, '获取能力路由失败'),
  )
  return { aiRoutesList: computed(() => answer.value?.items), failure, again }
}
