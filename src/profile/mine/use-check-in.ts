import { onScopeDispose, ref, watch } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { hasStoredUser } from '@/link/login/credentials'
import { fetchPointsCenter, getPointsCenter, keepPointsCenter, signInForPoints } from '@/link/points/points'
import { createDisposables } from '@/platform/disposables'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { useRequest } from '@/ui/use-request'

const LOGIN_IS_DEAD = /用户不存在|请先登录|401|过期|无效|失效/
const LINE_IS_BROKEN = /网络连接异常|network|timeout/i
const IS_DONE_ALREADY = /已打卡|已完成|已签到/

/** The daily check-in with its streak, and the points that it brings. */
export function useCheckIn(openLogin: () => void) {
  const today = ref(formatLocalDate())
  const center = live(() => getPointsCenter(today.value))
  const { ask, failure: loadFailure } = useRequest({ afterSync: () => void load() })
  const { act, failure } = useRequest()

  const load = () => ask(async (current) => keepPointsCenter(await current(fetchPointsCenter())))

  async function handlePunch() {
    if (!hasStoredUser()) {
      void showAppAlert('请先登录账户，再进行每日打卡领积分哦', '提示', 'ℹ️')
      return openLogin()
    }
    noticeDay()
    const { has_punched_today, continuous_punch_days } = center.value
    if (has_punched_today) {
      const praise = `您今天已经完成打卡啦！已连续打卡 ${continuous_punch_days || 1} 天，明天继续保持哦～`
      return void showAppAlert(praise, '今日已打卡', '🌟')
    }
    const isDone = await act(async (current) => {
      const { message } = await current(signInForPoints())
      markDone()
      playFeedback('success')
      void showAppAlert(message || '🎉 今日打卡成功！已获得签到积分奖励！', '打卡成功', '🎉')
      void load()
    }, '打卡失败，请稍后重试')
    if (!isDone && failure.value) explain(failure.value)
  }

  function explain(refusal: string) {
    if (LOGIN_IS_DEAD.test(refusal)) {
      const advice = '登录状态已失效（账号在其他设备重置或不存在），请重新登录'
      void showAppAlert(advice, '登录失效', '🔒')
      return openLogin()
    }
    if (LINE_IS_BROKEN.test(refusal)) {
      return void showAppAlert('网络连接不稳定，请联网后重试打卡', '网络提示', '📶')
    }
    const isDone = IS_DONE_ALREADY.test(refusal)
    if (isDone) markDone()
    void showAppAlert(refusal, '提示', isDone ? '🌟' : '⚠️')
    void load()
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
  watch(today, load, { immediate: true })

  return { center, load, loadFailure, handlePunch }
}
