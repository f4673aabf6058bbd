import { ref, shallowRef } from 'vue'
import type { TransactionRow } from '@/ledger/types'

/** The dialogs over the home page. The application may close them, too: it knows the way back. */
export function useHomeDialogs() {
  const shown = {
    showMonthPicker: ref(false),
    showSearchModal: ref(false),
    showCalendarModal: ref(false),
    showEditTransactionModal: ref(false),
  }
  const editingTransaction = shallowRef<TransactionRow>()

  function openEdit(row: TransactionRow) {
    editingTransaction.value = row
    shown.showEditTransactionModal.value = true
  }

  const isAnyOpen = () => Object.values(shown).some(({ value }) => value)

  return { ...shown, editingTransaction, openEdit, isAnyOpen }
}
