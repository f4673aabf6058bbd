import { ref, watch } from 'vue'
import { passLoginOn } from '@/link/login/credentials'
import type { Disposables } from '@/platform/disposables'
import { isRepositoryHydrated } from '@/storage/session'
import { openDialogs } from '@/ui/dialogs/open-layers'

const MINUTE = 60_000

/**
 * Loads the page anew once its databases are lost. It waits until no dialog is open: what is being typed stays, and whoever
 * hears that something was not done can read it.
 */
export function followLostDatabase({ on, add, timeout }: Disposables) {
  const isLost = ref(false)
  // What has failed by it is told first.
  on(window, 'storage:lost', () => timeout(() => (isLost.value = true), 0))
  add(watch(() => isLost.value && !openDialogs().length, reload))
}

function reload(isFree: boolean) {
  if (!isFree || isInVain()) return
  passLoginOn()
  location.reload()
}

/** Where a new page did not help, or not for long, the next would not either. */
function isInVain() {
  // Nothing stored could tell of it: that may be lost with the databases.
  const [loading] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const hasHelped = isRepositoryHydrated() && Date.now() - performance.timeOrigin > MINUTE
  return loading?.type === 'reload' && !hasHelped
}
