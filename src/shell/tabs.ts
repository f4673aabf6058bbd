import DetailView from '@/home/DetailView.vue'
import { defineLazyTab } from './lazy-screen'
import { signOut } from './login/sign-out'
import { open, selectTab } from './navigation'
import { openKeypadOn } from './record-entry'
import { defineTab } from './screen-row'
import { openAccount } from './shown-account'

// The tabs, and nothing else: each export is one.

const BeingBuilt = defineLazyTab(() => import('./BeingBuilt.vue'))

export const detail = defineTab(DetailView, {
  on: {
    'open-keypad-with-date': openKeypadOn,
    'open-budget': () => (open.budget = true),
    'open-asset': () => selectTab('asset'),
    'open-review': () => (open.review = true),
    'open-notifications': () => (open.notifications = true),
    'open-more': () => (open.more = true),
  },
})

export const chart = defineTab(BeingBuilt, { props: { title: '图表' } })

export const asset = defineTab(
  defineLazyTab(() => import('@/assets/AssetManagerView.vue')),
  {
    on: {
      'open-account': openAccount,
      'open-transfer': () => (open.transfer = true),
      'open-create-asset': () => (open.newAccount = true),
    },
  },
)

export const mine = defineTab(BeingBuilt, {
  props: {
    title: '我的',
    doors: [
      { label: '我的徽章', open: () => (open.badges = true) },
      { label: '设置', open: () => (open.settings = true) },
      { label: '本机锁与隐私', open: () => (open.lockSettings = true) },
      { label: '退出登录', open: signOut },
    ],
  },
})
