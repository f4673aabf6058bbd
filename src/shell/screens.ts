import type { Component } from 'vue'
import DetailView from '@/home/DetailView.vue'
import { getCachedBooks } from '@/link/books/books'
import { getActiveBookId } from '@/storage/active-book'
import { defineLazyModal } from './lazy-screen'
import { signOut } from './login/sign-out'
import { open, selectTab, type LayerKey, type TabName } from './navigation'
import type { ShellActions } from './use-shell'

interface Screen {
  screen: Component
  props?: () => Record<string, unknown>
  /** What the screen says has happened, and what the application does about it. */
  on?: Record<string, (...details: any[]) => void>
}

export interface Layer extends Screen {
  key: LayerKey
  /** Shown only while the ledger is open to its user. */
  needsLedger: boolean
}

const KeypadModal = defineLazyModal(() => import('@/record/keypad/KeypadModal.vue'), 'keypad')
const AuthModal = defineLazyModal(() => import('./login/AuthModal.vue'), 'login')
const AssetManagerView = defineLazyModal(() => import('@/assets/AssetManagerView.vue'))
const BeingBuilt = defineLazyModal(() => import('./BeingBuilt.vue'))
const BudgetModal = defineLazyModal(() => import('@/analytics/budgets/BudgetModal.vue'), 'budget')
const ScheduledPlans = defineLazyModal(() => import('@/books/plans/ScheduledTransactionsModal.vue'), 'plans')
const ConflictReview = defineLazyModal(() => import('@/recovery/SyncConflictReviewModal.vue'), 'review')

export const tabsOf = (shell: ShellActions): Record<TabName, Screen> => ({
  detail: {
    screen: DetailView,
    on: {
      'open-keypad-with-date': shell.openKeypadOn,
      'open-budget': () => (open.budget = true),
      'open-asset': () => selectTab('asset'),
      'open-review': () => (open.review = true),
    },
  },
  chart: { screen: BeingBuilt, props: () => ({ title: '图表' }) },
  asset: { screen: AssetManagerView },
  mine: {
    screen: BeingBuilt,
    props: () => ({
      title: '我的',
      doors: [
        { label: '定时记账', open: () => (open.plans = true) },
        { label: '退出登录', open: signOut },
      ],
    }),
  },
})

/** Every layer over the tabs, the innermost last: a new screen is a new row. */
export const layersOf = (shell: ShellActions): Layer[] => [
  {
    key: 'keypad',
    screen: KeypadModal,
    needsLedger: true,
    props: () => shell.keypadStart,
    on: { saved: shell.recordSaved },
  },
  {
    key: 'budget',
    screen: BudgetModal,
    needsLedger: true,
    on: { 'budget-updated': shell.refreshAllViews },
  },
  {
    key: 'plans',
    screen: ScheduledPlans,
    needsLedger: true,
    on: { 'transaction-created': shell.refreshAllViews },
  },
  { key: 'review', screen: ConflictReview, needsLedger: true, props: activeBook },
  {
    key: 'login',
    screen: AuthModal,
    needsLedger: false,
    props: () => ({ canClose: shell.isUserStored.value }),
    on: { 'login-success': shell.loginSucceeded },
  },
]

function activeBook() {
  const bookId = getActiveBookId()
  return { bookId, bookName: getCachedBooks().find(({ id }) => id === bookId)?.name }
}
