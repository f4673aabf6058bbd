import { watch } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { entryMoney } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { backgroundSyncTick } from '@/link/sync/sync-engine'
import { progress } from '@/link/sync/sync-status'
import type { Disposables } from '@/platform/disposables'
import { listen } from '@/platform/events'
import { recall, remember } from '@/platform/remember'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { dialogClosed, showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { ledgerUsable } from './login-state'
import { show } from './navigation'

type FailedPlan = Pick<ScheduledPlan, 'id' | 'title'>

/** By book, the day and the plans of the last notice. */
const toldKey = () => `cq_told_of_failed_plans:${getActiveBookId()}`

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
    const failed: FailedPlan[] = []
    const stop = listen('scheduled:needs-review', ({ detail }) => failed.push(detail))
    const booked = await runDuePlans().finally(stop)
    // Before the server's news are here, nobody knows whether such a plan was changed elsewhere.
    if (failed.length && progress.pulled) await tellOfFailed(failed)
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

/** Once a day: a plan fails again at every return to the page. */
async function tellOfFailed(plans: FailedPlan[]) {
  const news = [formatLocalDate(), ...plans.map(({ id }) => id)].join()
  await dialogClosed()
  if (!ledgerUsable.value || recall(toldKey()) === news) return
  remember(toldKey(), news)
  const message = `${plans.map(({ title }) => `【${title}】`).join('、')}到期了，但没能自动入账。`
  if (await showAppConfirm(message, '定时计划待处理', '⏰', '去核对', '稍后')) show('plans')
}
