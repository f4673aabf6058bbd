import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import { useAnswer } from '@/ui/use-answer'
import { shared } from '../../kept'
import type { Badge } from '../../pages'

/** Whether this operator has a second factor. */
export const useTwoFactor = shared(() => {
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/admin/2fa/status', {}, '获取 2FA 状态失败'),
  )
  const twoFAEnabled = computed(() => answer.value?.data.enabled)
  return { twoFAEnabled, failure, load2FAStatus: again }
})

export function useTwoFactorBadge() {
  const { twoFAEnabled } = useTwoFactor()
  return computed((): Badge | undefined => {
    if (twoFAEnabled.value === undefined) return undefined
    return twoFAEnabled.value
      ? { short: '2FA保护', inHub: '已保护', tone: 'bg-emerald/10 text-emerald' }
      : { short: '未开启', inHub: '未开启', tone: 'bg-ground text-muted' }
  })
}
