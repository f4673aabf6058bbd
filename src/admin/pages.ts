import { ChartNoAxesColumn, Megaphone, Palette, ReceiptText, Users, type LucideIcon } from '@lucide/vue'
import { defineAsyncComponent, type Component } from 'vue'
import AuditPage from './audit/AuditPage.vue'
import CockpitPage from './cockpit/CockpitPage.vue'
import MessagesPage from './messages/MessagesPage.vue'
import UserPage from './people/UserPage.vue'
import UsersPage from './people/UsersPage.vue'

interface Page {
  screen: Component
  /** Where it stands, for the header. */
  breadcrumb: string
  /** How the sidebar leads to it. Other pages are reached from those of their tab. */
  entry?: { name: string; icon: LucideIcon; section?: SectionName; badge?: string }
  /** How the footer calls it, if it leads there. */
  link?: string
  /** In whose tab it stands, where it has none of its own. */
  tab?: string
  /** It is about one person. Links name them as `user_id`. */
  ofPerson?: boolean
}

/** What stands together in the sidebar, under a heading that folds it. */
export const SECTIONS = { growth: '运营增长' }

export type SectionName = keyof typeof SECTIONS

const page = (row: Page) => row

/**
 * The pages of the console. Each row is one, under the name that links call it by, in the order of the sidebar. To add a
 * page, write its row: sidebar, header, footer and links follow.
 *
 * A page lives while it is open. Its composable asks the server by `useGuarded`, which asks anew whenever the operator has
 * unlocked or locked what is masked. What was chosen or typed there outlives the page if it is `kept`. Another page opens by
 * `switchTab` of `useNavigation`.
 */
export const PAGES = {
  cockpit: page({
    screen: CockpitPage,
    breadcrumb: '监控大盘',
    entry: { name: '监控大盘', icon: ChartNoAxesColumn },
    link: '监控大盘',
  }),
  users: page({
    screen: UsersPage,
    breadcrumb: '用户管理 / 用户检索与账号',
    entry: { name: '用户管理', icon: Users },
    link: '用户管理',
  }),
  detail: page({ screen: UserPage, breadcrumb: '用户管理 / 专属账本详情', tab: 'users', ofPerson: true }),
  audit: page({
    screen: AuditPage,
    breadcrumb: '财务流水',
    entry: { name: '财务流水', icon: ReceiptText },
    link: '财务流水',
  }),
  notifications: page({
    screen: MessagesPage,
    breadcrumb: '运营增长 / 消息推送中枢',
    entry: { name: '消息推送中枢', icon: Megaphone, section: 'growth', badge: '通知' },
    link: '消息推送',
  }),
  skins: page({
    // Few operators make skins, and the studio is large.
    screen: defineAsyncComponent(() => import('./skins/SkinsPage.vue')),
    breadcrumb: '运营增长 / 个性装扮管理',
    entry: { name: '个性装扮管理', icon: Palette, section: 'growth', badge: '装扮' },
  }),
}

export type PageName = keyof typeof PAGES
