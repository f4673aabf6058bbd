import { CalendarCheck, Gauge, LayoutGrid, ReceiptText, Wallet, type LucideIcon } from '@lucide/vue'
import type { HomeDestination, LedgerHomeActions } from './ledger-home'

export interface Shortcut {
  label: string
  icon: LucideIcon
  open: () => void
}

const SHORTCUTS: [label: string, icon: LucideIcon, to: HomeDestination | 'calendar'][] = [
  ['账单', ReceiptText, 'open-bill'],
  ['预算', Gauge, 'open-budget'],
  ['资产管家', Wallet, 'open-asset'],
  ['记账日历', CalendarCheck, 'calendar'],
  ['更多', LayoutGrid, 'open-more'],
]

/** The buttons of the quick bar, as far as they lead somewhere. */
export function shortcutsOf(actions: LedgerHomeActions): Shortcut[] {
  return SHORTCUTS.flatMap(([label, icon, to]) => {
    if (to === 'calendar') return actions.openCalendar ? { label, icon, open: actions.openCalendar } : []
    return { label, icon, open: () => actions.navigate(to) }
  })
}
