import { ref, type VNodeRef } from 'vue'
import type { TransactionRow } from '@/ledger/types'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { showToast } from '@/ui/dialogs/toast'
import { ledgerUsable } from './login-state'
import { open } from './navigation'
import { refreshAllViews } from './refresh-views'

/** What the keypad begins with. Without a date that is today. */
export const initialDate = ref('')
export const initialType = ref<'EXPENSE' | 'INCOME'>('EXPENSE')

/** What is called on the view of a tab, as far as the view offers it. */
interface TabView {
  handleTransactionSaved?(row: TransactionRow, followRecordMonth: boolean): void
}

let tabView: TabView | null = null
export const bindTabView: VNodeRef = (view) => (tabView = view as TabView | null)

export const openKeypadWithDefaults = () => openKeypadOn('')

export function openKeypadOn(date: string) {
  if (!ledgerUsable.value) {
    open.login = true
    return
  }
  initialDate.value = date
  initialType.value = getCachedPreferences().default_trans_type === 'INCOME' ? 'INCOME' : 'EXPENSE'
  open.keypad = true
}

export function recordSaved(row: TransactionRow) {
  if (!ledgerUsable.value) return
  tabView?.handleTransactionSaved?.(row, true)
  showToast('已保存')
  refreshAllViews()
}
