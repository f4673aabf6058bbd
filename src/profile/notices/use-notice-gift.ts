import { claimNotificationBenefit } from '@/link/notices/notices'
import { announce } from '@/platform/events'
import type { AppNotification } from '@/protocol/notices'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'
import { isClaimable } from './notice-texts'

/** Takes the gifts of notices. Several can be on their way at once. */
export function useNoticeGift() {
  const { isBusyWith, attempt } = useDeed({ icon: '⚠️' })

  async function claim(notice: AppNotification) {
    if (!isClaimable(notice)) return
    const deed = async () => {
      const { message } = await claimNotificationBenefit(notice.id)
      showToast(message || '恭喜您！专属福利已成功领取并计入您的账户！')
      announce('auth:refresh')
      announce('points:changed')
    }
    await attempt('领取失败', deed, '领取福利失败，请稍后重试', notice.id)
  }

  return { isClaiming: isBusyWith, claim }
}
