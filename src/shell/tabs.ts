import DetailView from '@/home/DetailView.vue'
import { defineLazyTab } from './lazy-screen'
import { signOut } from './login/sign-out'
import { open, selectTab } from './navigation'
import { openKeypadOn } from './record-entry'
import { defineTab } from './screen-row'
import { show } from './navigation'

// The tabs, and nothing else: each export is one.

export const detail = defineTab(DetailView, {
  on: {
    'open-keypad-with-date': openKeypadOn,
    'open-bill': () => (open.bill = true),
    'open-budget': () => (open.budget = true),
    'open-asset': () => selectTab('asset'),
    'open-import': () => (open.importBills = true),
    'open-review': () => (open.review = true),
    'open-notifications': () => (open.notifications = true),
    'open-ai': () => (open.assistant = true),
    'open-more': () => (open.more = true),
    'open-books': () => (open.books = true),
    'open-family': () => (open.family = true),
  },
})

export const chart = defineTab(defineLazyTab(() => import('@/analytics/charts/ChartView.vue')))

export const asset = defineTab(
  defineLazyTab(() => import('@/assets/AssetManagerView.vue')),
  {
    on: {
      'open-account': (accountId) => show('account', { accountId }),
      'open-transfer': () => (open.transfer = true),
      'open-create-asset': () => (open.newAccount = true),
    },
  },
)

export const mine = defineTab(
  defineLazyTab(() => import('@/profile/mine/MineView.vue')),
  {
    props: {
      doors: {
        profile: () => show('profile'),
        login: () => show('login'),
        badges: () => show('badges'),
        books: () => show('books'),
        notifications: () => show('notifications'),
        settings: () => show('settings'),
        help: () => show('help'),
        appUpdate: () => show('appUpdate'),
        plans: () => show('plans'),
        lockSettings: () => show('lockSettings'),
        export: () => show('exportData'),
        invoices: () => show('invoices'),
        autoTracking: () => show('autoTracking'),
        import: () => show('importBills'),
        signOut,
      },
    },
  },
)
