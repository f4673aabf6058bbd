import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import { useAnswer } from '@/ui/use-answer'

/** What each provider did over the last 30 days. */
export function useUsage() {
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/v1/admin/ai/usage', {}, '获取 AI 用量失败'),
  )
  return { aiUsageStats: computed(() => answer.value?.items), failure, again }
}
