/*
 * Shows the profile page with an invented member who is signed in and has already checked in
 * today. The model follows the current skin, and its other values are fixed.
 */
import { computed, type Ref } from 'vue'
import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { MinePageActions, MinePageModel } from '@/profile/mine/mine-page'

/**
 * Serves as both the current and the latest version, which fits `hasUpdate: false`.
 */
const VERSION = '2.0.120'

export function useSamplePerson(currentTheme: Ref<SkinTheme>, explain: () => void) {
  const m = computed<MinePageModel>(() => ({
    currentTheme: currentTheme.value,
    currentDisplayName: '皮肤体验官',
    currentPhoneMask: '示例账号',
    avatar: '',
    hasToken: true,
    stats: { total_days: 30, total_transactions: 128 },
    hasPunchedToday: true,
    continuousPunchDays: 7,
    currentPoints: 360,
    equippedBadgesList: [],
    notifUnreadCount: 0,
    isPureWeb: false,
    currentVersionStr: VERSION,
    latestVersionStr: VERSION,
    hasUpdate: false,
  }))

  const a: MinePageActions = {
    handlePunch: explain,
    handlePullRefresh: (done) => done(),
    navigate: explain,
  }

  return { m, a }
}
