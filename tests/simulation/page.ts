import { effectScope } from 'vue'
import { followCaptures } from '@/capture/follow-captures'
import { useSyncStatus } from '@/link/sync/sync-status'

// What an open page of the application is to the simulation: how it starts, and what its screens call.

export { Failure } from '@/base/failure'
export {
  confirmAutomationEvent,
  dismissAutomationEvent,
  localAutomationEvents,
} from '@/capture/automation-inbox'
export { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
export { adjustAccountBalance } from '@/link/assets/balance-adjustments'
export { commitTextDraft, createTextDraft } from '@/link/assistant/drafts'
export { createBook, getCachedBooks, loadBookList, refreshBooks, switchBook } from '@/link/books/books'
export { refusalTo } from '@/link/books/change-book'
export { leaveFamilyBook } from '@/link/books/leaving'
export { joinFamilyBook } from '@/link/books/members'
export { fetchBookSettlement, settleBook } from '@/link/books/settlement'
export { adjustBudget, getLocalBudgetSummary, setBudget } from '@/link/budgets/budgets'
export { uploadCsvImport } from '@/link/import/import-bills'
export { completeLogin } from '@/link/login/complete-login'
export { logout } from '@/link/login/change-login'
export { isRemoteAuthRequired, migrateStoredToken } from '@/link/login/credentials'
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
export { runDuePlans } from '@/link/plans/run-plans'
export { saveScheduledPlans } from '@/link/plans/scheduled-plans'
export { clearRecords } from '@/link/records/clear-records'
export { batchMigrateTransactions } from '@/link/records/migration'
export {
  fetchDeletedTransactions,
  restoreAllTransactions,
  restoreTransaction,
} from '@/link/records/recycle-bin'
export { installLink } from '@/link/install'
export { loadMonthBill } from '@/link/records/month-views'
export { cancelPendingMutations } from '@/link/sync/reconcile-book'
export { saveReceiptAttachments } from '@/link/sync/receipts'
export { fetchRecoverySnapshot } from '@/link/sync/recovery-requests'
export { startSyncEngine, syncNow } from '@/link/sync/sync-engine'
export { useSyncStatus } from '@/link/sync/sync-status'
export { applyOfflineClaim } from '@/recovery/claim/apply-claim'
export { prepareOfflineClaim } from '@/recovery/claim/prepare-claim'
export { importRecoveryPackage } from '@/recovery/package/kept-packages'
export { captureRecoverySidecars } from '@/recovery/package/sidecars'
export { createRecoveryPackage } from '@/recovery/package/write-package'
export { getActiveBookId } from '@/storage/active-book'
export { listStaleDispatches } from '@/storage/delivery'
export { installRepository } from '@/storage/install'
export { getSyncCursor } from '@/storage/intake'
export { captureIdentity, isIdentityCurrent } from '@/storage/identity'
export { listOutbox } from '@/storage/outbox'
export { unconfirmedEvents } from '@/storage/leave-book'
export { ensureRepositoryReady, withSessionStore } from '@/storage/session'
export { applyConflictPlan, loadConflictGroups, prepareConflictPlan } from '@/storage/settle-conflicts'
export { allAttachments } from '@/storage/store/attachments'
export { recoveryArchive, recoverySnapshot } from '@/storage/store/stored-records'
export { listBookRows } from '@/storage/views'

/** The application does so for as long as it is open. */
export const followPayments = () => effectScope().run(() => followCaptures(() => {}))

export const chipText = () => useSyncStatus().syncLabel.value
