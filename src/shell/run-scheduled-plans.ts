import { watch } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { entryMoney } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { backgroundSyncTick } from '@/link/sync/sync-engine'
import type { Disposables } from '@/platform/disposables'
import { live } from '@/storage/live'
import { dialogClosed, showAppAlert } from '@/ui/dialogs/dialogs'
import { ledgerUsable } from './login-state'

/** Books due plans: now, after a login, in a book that is opened, at a return to the page, and on a new day. */
export function followScheduledPlans({ add, on }: Disposables) {
  void runScheduledPlansAuto()
  add(
    watch(
      live(() => formatLocalDate()),
      runScheduledPlansAuto,
    ),
  )
  on(window, 'auth:login-success', runScheduledPlansAuto)
  on(window, 'sync:book_changed', runScheduledPlansAuto)
  on(document, 'visibilitychange', runScheduledPlansAuto)
}

async function runScheduledPlansAuto() {
  // Whoever returns to the page is told then.
  if (!ledgerUsable.value || document.visibilityState !== 'visible') return
  try {
    // What another device has booked already is no news here.
    await backgroundSyncTick()
    const { runDuePlans } = await import('@/link/plans/run-plans')
    const currency = getCurrentBookCurrency()
    const booked = await runDuePlans()
    if (!booked.length) return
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
