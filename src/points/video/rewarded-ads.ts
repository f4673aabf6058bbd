export interface RewardedAdResult {
  success: boolean
  pointsEarned: number
  message: string
}

export const FINISHED: RewardedAdResult = { success: true, pointsEarned: 10, message: '奖励发放成功' }
/** Or it was watched, and the reward was refused. */
export const LEFT_EARLY: RewardedAdResult = { success: false, pointsEarned: 0, message: '用户中途跳过' }

type StartAd = (ticket: string) => Promise<RewardedAdResult>

/** Whoever supplies advertisements one day hands the ticket of each video to `adModalTrigger`. Nobody does yet. */
export const RewardedAdService = {
  adModalTrigger: undefined as StartAd | undefined,
  registerModalTrigger(trigger: StartAd) {
    this.adModalTrigger = trigger
  },
}
