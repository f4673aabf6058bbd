import DetailView from '@/home/DetailView.vue'
import { defineLazyTab } from './lazy-screen'
import { signOut } from './login/sign-out'
import { selectTab, show } from './navigation'
import { defineTab } from './screen-row'

// The tabs, and nothing else: each export is one.

export const detail = defineTab(DetailView, {
  on: {
    'open-bill': () => show('bill'),
    'open-budget': () => show('budget'),
    'open-asset': () => selectTab('asset'),
    'open-import': () => show('importBills'),
    'open-sync': () => show('syncCenter'),
    'open-notifications': () => show('notifications'),
    'open-ai': () => show('assistant'),
    'open-more': () => show('more'),
    'open-books': () => show('books'),
    'open-family': () => show('family'),
    'open-dress': () => show('skins'),
  },
})

export const chart = defineTab(defineLazyTab(() => import('@/analytics/charts/ChartView.vue')))

export const asset = defineTab(
  defineLazyTab(() => import('@/assets/AssetManagerView.vue')),
  {
    on: {
      'open-account': (accountId) => show('account', { accountId }),
      'open-transfer': () => show('transfer'),
      'open-create-asset': () => show('newAccount'),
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
        points: () => show('points'),
        badges: () => show('badges'),
        books: () => show('books'),
        notifications: () => show('notifications'),
        settings: () => show('settings'),
        help: () => show('help'),
        appUpdate: () => show('appUpdate'),
        accountSettings: () => show('accountSettings'),
        plans: () => show('plans'),
        lockSettings: () => show('lockSettings'),
        export: () => show('exportData'),
        invoices: () => show('invoices'),
        autoTracking: () => show('autoTracking'),
        import: () => show('importBills'),
        dress: () => show('skins'),
        signOut,
      },
    },
  },
)
