import { onScopeDispose, ref } from 'vue'
import { codeOf } from '@/base/failure'
import { formatLocalDate } from '@/ledger/calendar'
import { hasStoredUser } from '@/link/login/credentials'
import { fetchPointsCenter, getPointsCenter, keepPointsCenter, signInForPoints } from '@/link/points/points'
import { CONFLICT, LOGIN_ENDED, NO_ANSWER } from '@/link/requests/api-errors'
import { createDisposables } from '@/platform/disposables'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { playFeedback } from '@/ui/feedback'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** The daily check-in with its streak, and the points that it brings. */
export function useCheckIn(openLogin: () => void) {
  const today = ref(formatLocalDate())
  const center = live(() => getPointsCenter(today.value))
  const { attempt } = useDeed({ icon: '⚠️' })

  const { failure: loadFailure, again: load } = useAnswer(async () => {
    // A new day is a new question.
    void today.value
    keepPointsCenter(await fetchPointsCenter())
  })

  async function handlePunch() {
    if (!hasStoredUser()) {
      void showAppAlert('请先登录账户，再进行每日打卡领积分哦', '提示', 'ℹ️')
      return openLogin()
    }
    noticeDay()
    const { has_punched_today, continuous_punch_days } = center.value
    if (has_punched_today) {
      const praise = `您今天已经完成打卡啦！已连续打卡 ${continuous_punch_days || 1} 天，明天继续保持哦～`
      return showToast(praise)
    }
    await attempt('提示', () => signInForPoints().then(celebrate, explain), '打卡失败，请稍后重试')
    void load()
  }

  function celebrate({ message }: { message?: string }) {
    markDone()
    playFeedback('success')
    showToast(message || '🎉 今日打卡成功！已获得签到积分奖励！')
  }

  function explain(error: Error) {
    switch (codeOf(error)) {
      case LOGIN_ENDED:
        void showAppAlert('登录状态已失效（账号在其他设备重置或不存在），请重新登录', '登录失效', '🔒')
        return openLogin()
      case NO_ANSWER:
        return void showAppAlert('网络连接不稳定，请联网后重试打卡', '网络提示', '📶')
      case CONFLICT:
        markDone()
        return void showAppAlert(error.message, '提示', '🌟')
    }
    throw error
  }

  const markDone = () => keepPointsCenter({ ...center.value, has_punched_today: true })

  /** The page may have been left open over midnight. */
  function noticeDay() {
    if (document.visibilityState !== 'hidden') today.value = formatLocalDate()
  }

  const { on, dispose } = createDisposables()
  on(document, 'visibilitychange', noticeDay)
  on(window, 'focus', noticeDay)
  on(window, 'points:changed', load)
  onScopeDispose(dispose)

  return { center, load, loadFailure, handlePunch }
}
