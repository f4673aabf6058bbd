import { useSyncStatus } from '@/link/sync/sync-status'

// What an open page of the application is to the simulation: how it starts, and what its screens call.

export { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
export { adjustAccountBalance } from '@/link/assets/balance-adjustments'
export { createBook, getCachedBooks, loadBookList, refreshBooks, switchBook } from '@/link/books/books'
export { leaveFamilyBook } from '@/link/books/leaving'
export { joinFamilyBook } from '@/link/books/members'
export { completeLogin } from '@/link/login/complete-login'
export { logout } from '@/link/login/change-login'
export { migrateStoredToken } from '@/link/login/credentials'
export {
  createAccount,
  createCategory,
  deleteAccount,
  deleteCategory,
  reorderAccounts,
  reorderCategories,
  updateAccount,
  updateCategory,
} from '@/link/metadata/edit-entry-metadata'
export {
  createTransaction,
  createTransfer,
  deleteTransaction,
  updateTransaction,
} from '@/link/records/entries'
export { getCachedAccounts, getCachedCategories, refreshEntryMetadata } from '@/link/metadata/entry-metadata'
export { ensureFinancialProjection, getFinancialProjection } from '@/link/figures/financial-projection'
export { installLink } from '@/link/install'
export { loadMonthBill } from '@/link/records/month-views'
export { cancelPendingMutations } from '@/link/sync/reconcile-book'
export { receiptAttachmentUrl, saveReceiptAttachments } from '@/link/sync/receipts'
export { fetchRecoverySnapshot } from '@/link/sync/recovery-requests'
export { startSyncEngine, syncNow } from '@/link/sync/sync-engine'
export { useSyncStatus } from '@/link/sync/sync-status'
export { getActiveBookId } from '@/storage/active-book'
export { listStaleDispatches } from '@/storage/delivery'
export { installRepository } from '@/storage/install'
export { getSyncCursor } from '@/storage/intake'
export { captureIdentity } from '@/storage/identity'
export { listOutbox } from '@/storage/outbox'
export { ensureRepositoryReady, withSessionStore } from '@/storage/session'
export { applyConflictPlan, loadConflictGroups, prepareConflictPlan } from '@/storage/settle-conflicts'
export { allAttachments } from '@/storage/store/attachments'
export { recoveryArchive, recoverySnapshot } from '@/storage/store/stored-records'
export { listBookRows } from '@/storage/views'

export const chipText = () => useSyncStatus().syncLabel.value
