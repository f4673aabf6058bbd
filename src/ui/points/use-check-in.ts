import { onScopeDispose, ref } from 'vue'
import { codeOf } from '@/base/failure'
import { formatLocalDate } from '@/ledger/calendar'
import { fetchPointsCenter, getPointsCenter, keepPointsCenter, signInForPoints } from '@/link/points/points'
import { CONFLICT, LOGIN_ENDED, NO_ANSWER } from '@/link/requests/api-errors'
import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { live } from '@/storage/live'
import { showAppAlert } from '../dialogs/dialogs'
import { showToast } from '../dialogs/toast'
import { playFeedback } from '../feedback'
import { useAnswer } from '../use-answer'
import { useDeed } from '../use-deed'

/** How a screen speaks of the check-in, where the server does not. */
export interface CheckInWords {
  /** To those who have checked in already, so many days in a row. */
  doneBefore: (days: number) => string
  loginEnded: string
  failed: string
}

/** The daily check-in with its streak, and the points that it brings. */
export function useCheckIn({ doneBefore, loginEnded, failed }: CheckInWords) {
  const today = ref(formatLocalDate())
  const center = live(() => getPointsCenter(today.value))
  const { busy, attempt } = useDeed({ icon: '⚠️' })

  const { failure: loadFailure, again: load } = useAnswer(async () => {
    // A new day is a new question.
    void today.value
    keepPointsCenter(await fetchPointsCenter())
  })

  async function checkIn() {
    noticeDay()
    const { has_punched_today, continuous_punch_days } = center.value
    if (has_punched_today) return showToast(doneBefore(continuous_punch_days || 1))
    await attempt('提示', () => signInForPoints().then(celebrate, explain), failed)
    announce('points:changed')
  }

  function explain(error: Error) {
    switch (codeOf(error)) {
      case LOGIN_ENDED:
        void showAppAlert(loginEnded, '登录失效', '🔒')
        return announce('auth:reauthenticate')
      case NO_ANSWER:
        return void showAppAlert('网络连接不稳定，请联网后重试打卡', '网络提示', '📶')
      case CONFLICT:
        return void showAppAlert(error.message, '提示', '🌟')
    }
    throw error
  }

  /** The page may have been left open over midnight. */
  function noticeDay() {
    if (document.visibilityState !== 'hidden') today.value = formatLocalDate()
  }

  const { on, dispose } = createDisposables()
  on(document, 'visibilitychange', noticeDay)
  on(window, 'focus', noticeDay)
  on(window, 'points:changed', load)
  onScopeDispose(dispose)

  return { today, center, load, loadFailure, isCheckingIn: busy, checkIn }
}

function celebrate({ message }: { message: string }) {
  playFeedback('success')
  showToast(message)
}
