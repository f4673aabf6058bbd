import { watch } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { entryMoney } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { backgroundSyncTick } from '@/link/sync/sync-engine'
import type { Disposables } from '@/platform/disposables'
import { live } from '@/storage/live'
import { dialogClosed, showAppAlert } from '@/ui/dialogs/dialogs'
import { ledgerUsable } from './login-state'

/** Books the plans that are due: now, after a login, at every return to the page, and when a new day begins. */
export function followScheduledPlans({ add, on }: Disposables) {
  void runScheduledPlansAuto()
  add(
    watch(
      live(() => formatLocalDate()),
      runScheduledPlansAuto,
    ),
  )
  on(window, 'auth:login-success', runScheduledPlansAuto)
  on(document, 'visibilitychange', () => document.visibilityState === 'visible' && runScheduledPlansAuto())
}

async function runScheduledPlansAuto() {
  if (!ledgerUsable.value) return
  try {
    // What another device has booked already is no news here.
    await backgroundSyncTick()
    const { runDuePlans } = await import('@/link/plans/run-plans')
    const booked = await runDuePlans()
    if (!booked.length) return
    const currency = getCurrentBookCurrency()
    const names = booked.map(
      ({ title, amount }) => `【${title} ${entryMoney({ amount: Number(amount), currency })}】`,
    )
    await dialogClosed()
    if (!ledgerUsable.value) return
    void showAppAlert(`周期定时计划已自动完成记账入账：${names.join('、')}`, '定时记账自动入账', '⏰')
  } catch (error) {
    console.warn('runScheduledPlansAuto error:', error)
  }
}
