import { reactive } from 'vue'
import { sentenceOf } from '@/base/failure'
import { claimAdReward } from '@/link/points/points'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { FINISHED, LEFT_EARLY, type RewardedAdResult } from './rewarded-ads'

export const VIDEO_SECONDS = 15

export type Video = ReturnType<typeof playVideo>

/** A video that is being watched. Its reward is claimed at the end, and the result says what became of that. */
export function playVideo(ticket: string) {
  const state = reactive({ isOpen: true, remaining: VIDEO_SECONDS, isClaimed: false, asksToLeave: false })
  let tell!: (result: RewardedAdResult) => void
  const result = new Promise<RewardedAdResult>((resolve) => (tell = resolve))

  const timer = setInterval(() => {
    if (--state.remaining) return
    clearInterval(timer)
    state.asksToLeave = false
    void claim()
  }, 1000)

  async function claim() {
    try {
      await claimAdReward(ticket)
      state.isClaimed = true
      tell(FINISHED)
    } catch (error) {
      state.isOpen = false
      tell(LEFT_EARLY)
      void showAppAlert(sentenceOf(error, '领取广告奖励失败，请重试'), '提示', '❌')
    }
  }

  /** Too early, there is no reward. Later its claim decides. */
  function close() {
    clearInterval(timer)
    state.isOpen = false
    if (state.remaining) tell(LEFT_EARLY)
  }

  return { state, result, close }
}
