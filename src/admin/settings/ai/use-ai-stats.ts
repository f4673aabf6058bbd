/*
 * Holds one shared answer with the AI statistics, from which the kill switch and the navigation
 * badge are both derived. Switching asks first, sends the new state, writes it into the shared
 * answer and then rereads it, so the badge follows without a request of its own.
 */
import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { shared } from '../../kept'
import type { Badge } from '../../pages'

/** What models have done and cost so far, and whether they are blocked. */
export const useAiStats = shared(() =>
  useAnswer(() => ask('GET /api/v1/admin/ai/stats', {}, '获取 AI 统计失败')),
)

/** One switch for all models. It works also while nobody knows how it stands: then it blocks them. */
export function useKillSwitch() {
  const { answer: aiStats, again } = useAiStats()
  const { busy, attempt } = useDeed()
  const aiKillSwitchActive = computed(() => aiStats.value?.kill_switch)

  async function handleToggleGlobalKillSwitch() {
    const enabled = !aiKillSwitchActive.value
    const question = enabled
      ? '确定要紧急熔断全局 AI 服务吗？熔断后所有客户端 AI 解析与洞察请求将被阻断。'
      : '确定恢复全局 AI 服务吗？'
    // Declining ends it here, before anything is sent or reread.
    if (!(await showAppConfirm(question, 'AI 熔断中控'))) return
    await attempt('错误', async () => {
      const body = { enabled, capability: null }
      await ask('POST /api/v1/admin/ai/kill-switch', { body }, '切换 AI 熔断状态失败')
      // A new object with the new state shows the switch at once, before the reread is back.
      // Statistics that were not read yet are left alone rather than made up.
      if (aiStats.value) aiStats.value = { ...aiStats.value, kill_switch: enabled }
      void showAppAlert(
        enabled ? '全局 AI 服务已熔断' : '全局 AI 服务已恢复正常',
        '操作成功',
        enabled ? '🛑' : '✅',
      )
    })
    void again()
  }

  return { aiKillSwitchActive, busy, handleToggleGlobalKillSwitch }
}

export function useAiBadge() {
  const { answer: aiStats } = useAiStats()
  return computed((): Badge | undefined => {
    // No badge until the state is known, instead of claiming that the service is online.
    if (!aiStats.value) return undefined
    return aiStats.value.kill_switch
      ? { short: '熔断', inHub: '熔断中', tone: 'bg-rose-soft text-rose' }
      : { short: '在线', inHub: '在线', tone: 'bg-emerald/10 text-emerald' }
  })
}
