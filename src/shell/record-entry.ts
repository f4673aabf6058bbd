import { nextTick, type VNodeRef } from 'vue'
import type { TransactionRow } from '@/ledger/types'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { showToast } from '@/ui/dialogs/toast'
import { ledgerUsable } from './login-state'
import { activeTab, show } from './navigation'

type RecordType = 'EXPENSE' | 'INCOME'

interface RecordStart {
  /** Without one it is today. */
  date?: string
  type?: RecordType
  /** Its name. */
  category?: string
  amount?: number | undefined
}

/** What is called on the view of a tab, as far as the view offers it. */
interface TabView {
  handleTransactionSaved?(row: TransactionRow, followRecordMonth: boolean): void
  openEdit?(row: TransactionRow): void
}

let tabView: TabView | null = null
export const bindTabView: VNodeRef = (view) => (tabView = view as TabView | null)

export const openKeypadWithDefaults = () => openKeypadOn('')

export function openKeypadOn(date: string) {
  if (ledgerUsable.value) beginRecord({ date })
  else show('login')
}

/** Opens the keypad. When the ledger is still closed, the keypad waits for the login. */
export function beginRecord({ date, type = preferredType(), category, amount }: RecordStart) {
  show('keypad', {
    initialDate: date,
    initialType: type,
    initialCategory: category,
    initialAmount: amount,
  })
}

const preferredType = (): RecordType =>
  getCachedPreferences().default_trans_type === 'INCOME' ? 'INCOME' : 'EXPENSE'

export function recordSaved(row: TransactionRow) {
  if (!ledgerUsable.value) return
  tabView?.handleTransactionSaved?.(row, true)
  showToast('已保存')
}

/** Opens the record in the editor of the home page. */
export async function editRecord(row: TransactionRow) {
  activeTab.value = 'detail'
  await nextTick()
  tabView?.openEdit?.(row)
}
