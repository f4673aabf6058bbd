import DetailView from '@/home/DetailView.vue'
import { defineLazyTab } from './lazy-screen'
import { signOut } from './login/sign-out'
import { open, selectTab } from './navigation'
import { openKeypadOn } from './record-entry'
import { defineTab } from './screen-row'
import { wantedPart } from './settings-sections'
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
        profile: () => {
          wantedPart.value = undefined
          open.profile = true
        },
        login: () => (open.login = true),
        badges: () => (open.badges = true),
        books: () => (open.books = true),
        notifications: () => (open.notifications = true),
        settings: () => (open.settings = true),
        help: () => (open.help = true),
        appUpdate: () => (open.appUpdate = true),
        plans: () => (open.plans = true),
        lockSettings: () => (open.lockSettings = true),
        export: () => (open.exportData = true),
        invoices: () => (open.invoices = true),
        autoTracking: () => (open.autoTracking = true),
        import: () => (open.importBills = true),
        signOut,
      },
    },
  },
)
