import { ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { claimNotificationBenefit } from '@/link/notices/notices'
import { announce } from '@/platform/events'
import type { AppNotification } from '@/protocol/notices'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { isClaimable } from './notice-texts'

/** Takes the gifts of notices: two presses are one, and several notices can be on their way at once. */
export function useNoticeGift() {
  const claiming = ref<string[]>([])

  async function claim(notice: AppNotification) {
    if (!isClaimable(notice) || claiming.value.includes(notice.id)) return
    claiming.value = [...claiming.value, notice.id]
    try {
      const { message } = await claimNotificationBenefit(notice.id)
      void showAppAlert(message || '恭喜您！专属福利已成功领取并计入您的账户！', '领取成功', '🎁')
      announce('auth:refresh')
      announce('points:changed')
    } catch (error) {
      void showAppAlert(sentenceOf(error, '领取福利失败，请稍后重试'), '领取失败', '⚠️')
    } finally {
      claiming.value = claiming.value.filter((id) => id !== notice.id)
    }
  }

  return { claiming, claim }
}
