import { computed } from 'vue'
import { countDeeds } from '@/ledger/transfer-legs'
import { unreadCount } from '@/link/notices/notices'
import { APP_DEFAULT_VERSION_NAME } from '@/base/release'
import { useAppVersion } from '@/shell/app-version'
import { live } from '@/storage/live'
import { isBookDownloaded, readRecordsOf } from '@/storage/views'
import { useCheckIn } from '@/ui/points/use-check-in'
import { currentTheme } from '@/ui/skins/worn-skin'
import { readPerson } from '../account/own-profile'
import { useBadges } from '../badges/use-badges'
import type { MineDoors, MinePageActions, MinePageModel } from './mine-page'

/** The personal tab: what its page shows, and what can be done there. */
export function useMine(doors: MineDoors) {
  const person = live(readPerson)
  const stats = live(() => (isBookDownloaded() ? countRecords() : undefined))
  const { equippedBadgesList, loadAndEvaluateBadges } = useBadges()
  const { clientVersionName, latestVersion, hasUpdate, isPureWeb, syncAppVersion } = useAppVersion()
  const { center, load, loadFailure, checkIn } = useCheckIn({
    doneBefore: (days) => `您今天已经完成打卡啦！已连续打卡 ${days} 天，明天继续保持哦～`,
    loginEnded: '登录状态已失效（账号在其他设备重置或不存在），请重新登录',
    failed: '打卡失败，请稍后重试',
  })

  const m = computed<MinePageModel>(() => ({
    currentTheme: currentTheme.value,
    currentDisplayName: person.value.name,
    currentPhoneMask: person.value.account,
    avatar: person.value.avatar,
    hasToken: person.value.isSignedIn,
    stats: stats.value,
    hasPunchedToday: center.value.has_punched_today,
    continuousPunchDays: center.value.continuous_punch_days,
    currentPoints: center.value.points,
    equippedBadgesList: equippedBadgesList.value,
    notifUnreadCount: unreadCount.value,
    isPureWeb: isPureWeb.value,
    currentVersionStr: clientVersionName.value,
    latestVersionStr: latestVersion.value?.version_name || APP_DEFAULT_VERSION_NAME,
    hasUpdate: hasUpdate.value,
  }))

  const a: MinePageActions = {
    handlePunch: checkIn,
    async handlePullRefresh(done) {
      void loadAndEvaluateBadges()
      await load()
      done(loadFailure.value ? '暂时无法连接，请稍后重试' : undefined)
    },
    navigate: (to) => doors[to](),
  }

  void loadAndEvaluateBadges()
  void syncAppVersion()

  return { m, a }
}

/** Days with records, and records, of the active book. */
function countRecords() {
  const records = readRecordsOf()
  const days = new Set(records.map(({ trans_date }) => trans_date))
  return { total_days: days.size, total_transactions: countDeeds(records) }
}
