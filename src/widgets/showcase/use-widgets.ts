import { onScopeDispose, shallowRef } from 'vue'
import { refreshWeather } from '@/link/weather/weather'
import { feedWidgetSnapshot } from '@/link/widgets/widget-figures'
import { saveWidgetSnapshot } from '@/link/widgets/widget-snapshot'
import { androidBridge } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'

/** What the widgets show, and the time. */
export function useWidgets() {
  const now = shallowRef(new Date())
  const snapshot = shallowRef(readSnapshot())
  /** Only the Android application puts widgets on the home screen. */
  const hasHomeScreen = Boolean(androidBridge())
  const { busy, attempt } = useDeed()

  const { interval, dispose } = createDisposables()
  interval(() => (now.value = new Date()), 1_000)
  onScopeDispose(dispose)

  async function bringWeather(force = false) {
    const hasCome = await refreshWeather(force)
    if (hasCome || force) snapshot.value = readSnapshot()
    return hasCome
  }

  const sync = () =>
    attempt('同步失败', async () => {
      const what = (await bringWeather(true)) ? '小部件数据与实时天气' : '小部件数据'
      if (hasHomeScreen)
        void showAppAlert(`全套 10 款桌面${what}已成功刷新，并广播至桌面！`, '同步成功', '⚡')
      else void showAppAlert(`${what}已刷新。手机桌面上的小部件需要 Android 应用。`, '已刷新', '⚡')
    })

  void bringWeather()

  return { now, snapshot, hasHomeScreen, syncing: busy, sync }
}

/** The ledger may have changed a moment ago. The home screen hears of it, too. */
function readSnapshot() {
  feedWidgetSnapshot()
  return saveWidgetSnapshot()
}
