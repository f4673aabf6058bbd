import { isUserStored } from './login-state'
import { openKeypadWithDefaults, recordSaved } from './record-entry'
import { defineLayer } from './screen-row'

// The screens that open over the tabs, and nothing else: each export is one, and `show(its name)` opens it.

export const keypad = defineLayer(() => import('@/record/keypad/KeypadModal.vue'), {
  on: { saved: recordSaved },
})

export const budget = defineLayer(() => import('@/analytics/budgets/BudgetModal.vue'), { isPage: true })

export const bill = defineLayer(() => import('@/analytics/bills/BillModal.vue'), { isPage: true })

export const billReport = defineLayer(() => import('@/analytics/bills/report/MonthBillReportModal.vue'), {
  isPage: true,
})

export const plans = defineLayer(() => import('@/books/plans/ScheduledTransactionsModal.vue'), {
  isPage: true,
})

export const books = defineLayer(() => import('@/books/list/BooksModal.vue'), { isPage: 'for all books' })

export const family = defineLayer(() => import('@/books/family/FamilyBillModal.vue'), { isPage: true })

export const account = defineLayer(() => import('@/assets/accounts/AccountDetailModal.vue'), { isPage: true })

export const transfer = defineLayer(() => import('@/assets/accounts/TransferModal.vue'))

export const newAccount = defineLayer(() => import('@/assets/accounts/CreateAssetModal.vue'))

export const settings = defineLayer(() => import('@/profile/settings/SettingsModal.vue'), { isPage: true })

export const categories = defineLayer(
  () => import('@/profile/settings/catalogues/CategorySettingsModal.vue'),
  {
    isPage: true,
  },
)

export const tagSettings = defineLayer(() => import('@/profile/settings/catalogues/TagSettingsModal.vue'), {
  isPage: true,
})

export const accountSettings = defineLayer(
  () => import('@/profile/settings/catalogues/AccountSettingsModal.vue'),
  {
    isPage: true,
  },
)

export const notifications = defineLayer(() => import('@/profile/notices/NotificationCenterModal.vue'), {
  isPage: true,
})

export const notice = defineLayer(() => import('@/profile/notices/NoticeDialog.vue'))

export const more = defineLayer(() => import('@/profile/more/MoreModal.vue'), { isPage: true })

export const mortgage = defineLayer(() => import('@/analytics/tools/MortgageModal.vue'), { isPage: true })

export const currency = defineLayer(() => import('@/analytics/tools/CurrencyConverterModal.vue'), {
  isPage: true,
})

export const cashFlow = defineLayer(() => import('@/analytics/tools/cash-flow/CashFlowSandboxModal.vue'), {
  isPage: true,
})

export const reconciliation = defineLayer(() => import('@/books/reconciliation/ReconciliationModal.vue'), {
  isPage: true,
})

export const encryptedDrafts = defineLayer(() => import('@/books/encrypted/EncryptedCollaborationModal.vue'))

export const importBills = defineLayer(() => import('@/books/import/ImportModal.vue'))

export const assistant = defineLayer(() => import('@/ai/AIChatView.vue'), { isPage: true })

export const aiChat = defineLayer(() => import('@/ai/AIChatModal.vue'))

export const aiReview = defineLayer(() => import('@/ai/drafts/AIReviewModal.vue'), { isPage: true })

export const exportData = defineLayer(() => import('@/books/export/ExportDataModal.vue'), { isPage: true })

export const recycleBin = defineLayer(() => import('@/books/recycle/DataRecoveryModal.vue'), { isPage: true })

export const migration = defineLayer(() => import('@/books/migration/DataMigrationModal.vue'), {
  isPage: true,
})

export const invoices = defineLayer(() => import('@/books/invoices/InvoiceModal.vue'), { isPage: true })

export const autoTracking = defineLayer(() => import('@/capture/settings/AutoTrackingModal.vue'), {
  isPage: true,
})

export const openApi = defineLayer(() => import('@/profile/open-api/OpenApiCenterModal.vue'), {
  isPage: true,
})

export const versionHistory = defineLayer(() => import('@/profile/about/VersionHistoryModal.vue'), {
  isPage: true,
})

export const appUpdate = defineLayer(() => import('@/profile/about/AppUpdateModal.vue'))

export const chartSettings = defineLayer(() => import('@/analytics/charts/ChartSettingsModal.vue'), {
  isPage: true,
})

export const help = defineLayer(() => import('@/profile/about/HelpModal.vue'), { isPage: true })

export const about = defineLayer(() => import('@/profile/about/AboutModal.vue'), { isPage: true })

export const syncCenter = defineLayer(() => import('@/recovery/centre/SyncCenterDrawer.vue'))

export const review = defineLayer(() => import('@/recovery/SyncConflictReviewModal.vue'))

export const recovery = defineLayer(() => import('@/recovery/browse/OfflineRecoveryModal.vue'), {
  isPage: 'for all books',
  needsLedger: false,
})

export const oldData = defineLayer(() => import('@/recovery/old-data/RecoveryReviewModal.vue'), {
  isPage: true,
})

export const welcomeIntro = defineLayer(() => import('./AppWelcomeIntroModal.vue'), { needsLedger: false })

export const badges = defineLayer(() => import('@/profile/badges/BadgesModal.vue'), { isPage: true })

export const points = defineLayer(() => import('@/points/PointsCenterModal.vue'), {
  isPage: 'for all books',
  on: { 'open-keypad': openKeypadWithDefaults },
})

export const profile = defineLayer(() => import('@/profile/account/UserProfileModal.vue'), { isPage: true })

export const login = defineLayer(() => import('./login/AuthModal.vue'), {
  needsLedger: false,
  props: { canClose: isUserStored },
})

export const skins = defineLayer(() => import('@/skins/ThemeDressModal.vue'), { isPage: 'for all books' })

export const skinStudio = defineLayer(() => import('@/skins/studio/SkinStudio.vue'), {
  isPage: 'for all books',
})

export const lockSettings = defineLayer(() => import('./lock/SecurityLockModal.vue'), { isPage: true })

export const templates = defineLayer(() => import('@/widgets/templates/TemplateWidgetModal.vue'), {
  isPage: true,
})

export const widgets = defineLayer(() => import('@/widgets/showcase/WidgetShowcaseModal.vue'), {
  isPage: true,
})
