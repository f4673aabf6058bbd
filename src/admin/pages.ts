import {
  ChartLine,
  ChartNoAxesColumn,
  Database,
  Download,
  Gift,
  KeyRound,
  Megaphone,
  MessageSquare,
  Palette,
  ReceiptText,
  Rocket,
  Settings,
  ShieldCheck,
  Sparkles,
  Users,
  type LucideIcon,
} from '@lucide/vue'
import type { Component, Ref } from 'vue'
import { loadOnDemand } from '@/shell/lazy-screen'
import AuditPage from './audit/AuditPage.vue'
import CockpitPage from './cockpit/CockpitPage.vue'
import MembersPage from './members/MembersPage.vue'
import { useReleaseBadge } from './frame/use-latest-release'
import DownloadsPage from './growth/DownloadsPage.vue'
import InvitationsPage from './growth/InvitationsPage.vue'
import MessagesPage from './messages/MessagesPage.vue'
import PageWaiting from './PageWaiting.vue'
import UserPage from './people/UserPage.vue'
import UsersPage from './people/UsersPage.vue'
import { useAiBadge } from './settings/ai/use-ai-stats'
import { useTwoFactorBadge } from './settings/security/use-two-factor'
import { settingsPage } from './settings/settings-page'
import { useSmsBadge } from './settings/sms/use-sms-gateway'

interface Page {
  screen: Component
  /** Where it stands, for the header. */
  breadcrumb: string
  /** How the sidebar leads to it. Other pages are reached from those of their tab. */
  entry?: {
    name: string
    icon: LucideIcon
    section?: SectionName
    badge?: Badge | (() => Ref<Badge | undefined>)
  }
  /** How the hub of the settings leads to it. */
  tile?: { name: string; note: string }
  /** How the footer calls it, if it leads there. */
  link?: string
  /** In whose tab it stands, where it has none of its own. */
  tab?: string
  /** It leads to the others of its tab. */
  isHub?: boolean
  /** It is about one person. Links name them as `user_id`. */
  ofPerson?: boolean
}

/** What stands beside the name of a page. One that tells a state is there only once the state is known. */
export type Badge = string | { short: string; inHub: string; tone?: string; title?: string }

interface Section {
  name: string
  icon?: LucideIcon
  title?: string
}

const section = (row: Section) => row

/** What stands together in the sidebar, under a heading that folds it. In a narrow sidebar only its icon is left. */
export const SECTIONS = {
  growth: section({ name: '运营增长' }),
  settings: section({
    name: '系统设置',
    icon: Settings,
    title: '系统设置 (分发构建 / AI智脑 / 短信服务 / 2FA安全 / 数据库)',
  }),
}

export type SectionName = keyof typeof SECTIONS

const page = (row: Page) => row

/**
 * The pages of the console. Each row is one, under the name that links call it by, in the order of the sidebar. To add a
 * page, write its row: sidebar, header, footer and links follow.
 *
 * A page lives while it is open. Its composable asks the server by `useGuarded`, which asks anew whenever the operator has
 * unlocked or locked what is masked. What was chosen or typed there outlives the page if it is `kept`. Another page opens by
 * `switchTab` of `useNavigation`. What a page shares with its badge, or with another, is `shared`.
 *
 * Those of the settings are loaded when they are opened. Each has an `entry` for the sidebar and a `tile` for the hub.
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
  members: page({ screen: MembersPage, breadcrumb: '用户管理 / 账本多人协同', tab: 'users' }),
  audit: page({
    screen: AuditPage,
    breadcrumb: '财务流水',
    entry: { name: '财务流水', icon: ReceiptText },
    link: '财务流水',
  }),
  invites: page({
    screen: InvitationsPage,
    breadcrumb: '运营增长 / 邀请裂变与推广',
    entry: { name: '邀请裂变与推广', icon: Gift, section: 'growth', badge: '裂变' },
    link: '邀请裂变',
  }),
  downloads: page({
    screen: DownloadsPage,
    breadcrumb: '运营增长 / 多端安装包下载',
    entry: { name: '多端安装包下载', icon: Download, section: 'growth', badge: '热度' },
    link: '多端下载',
  }),
  notifications: page({
    screen: MessagesPage,
    breadcrumb: '运营增长 / 消息推送中枢',
    entry: { name: '消息推送中枢', icon: Megaphone, section: 'growth', badge: '通知' },
    link: '消息推送',
  }),
  skins: page({
    // Few operators make skins, and the studio is large.
    screen: loadOnDemand(() => import('./skins/SkinsPage.vue'), { name: '个性装扮' }, PageWaiting).screen,
    breadcrumb: '运营增长 / 个性装扮管理',
    entry: { name: '个性装扮管理', icon: Palette, section: 'growth', badge: '装扮' },
  }),
  hub: page({
    screen: settingsPage(() => import('./settings/SettingsHub.vue')),
    breadcrumb: '系统设置中心',
    tab: 'settings',
    isHub: true,
  }),
  versions: page({
    screen: settingsPage(() => import('./settings/releases/ReleasesPage.vue')),
    breadcrumb: '系统设置 / 客户端分发构建',
    tab: 'settings',
    entry: { name: '客户端分发构建', icon: Rocket, section: 'settings', badge: useReleaseBadge },
    tile: { name: '客户端在线更新与分发', note: 'APK / Windows EXE 下载与热更灰度策略' },
  }),
  ai: page({
    screen: settingsPage(() => import('./settings/ai/AiPage.vue')),
    breadcrumb: '系统设置 / AI 智脑模型调度',
    tab: 'settings',
    entry: { name: 'AI 智脑模型调度', icon: Sparkles, section: 'settings', badge: useAiBadge },
    tile: { name: 'AI 智脑中枢与模型调度', note: '5大模型厂商无缝切换与 Prompt 调优' },
  }),
  sms: page({
    screen: settingsPage(() => import('./settings/sms/SmsPage.vue')),
    breadcrumb: '系统设置 / 短信服务网关',
    tab: 'settings',
    entry: { name: '短信服务网关', icon: MessageSquare, section: 'settings', badge: useSmsBadge },
    tile: { name: '短信服务网关', note: '自定义 Webhook / 模拟测试短信网关' },
  }),
  security: page({
    screen: settingsPage(() => import('./settings/security/SecurityPage.vue')),
    breadcrumb: '系统设置 / 安全与 2FA 核验',
    tab: 'settings',
    entry: { name: '安全与 2FA 核验', icon: ShieldCheck, section: 'settings', badge: useTwoFactorBadge },
    tile: { name: '安全与 2FA 二次验证', note: 'TOTP 动态令牌二次验证与安全锁' },
  }),
  crawler: page({
    screen: settingsPage(() => import('./settings/quotes/QuotesPage.vue')),
    breadcrumb: '系统设置 / 行情爬虫调度',
    tab: 'settings',
    entry: {
      name: '行情爬虫调度',
      icon: ChartLine,
      section: 'settings',
      badge: { short: '爬虫', inHub: '定时抓取' },
    },
    tile: { name: '行情爬虫与市场调度', note: '黄金/ETF/基金净值追踪与快照容灾' },
  }),
  openapi: page({
    screen: settingsPage(() => import('./settings/access-tokens/AccessTokensPage.vue')),
    breadcrumb: '系统设置 / OpenAPI 与 PAT 审计',
    tab: 'settings',
    entry: {
      name: 'OpenAPI 与 PAT 令牌',
      icon: KeyRound,
      section: 'settings',
      badge: { short: '开放', inHub: '开放生态' },
    },
    tile: { name: 'OpenAPI 与 PAT 令牌', note: '个人访问令牌审计、多端一键记账流控' },
  }),
  system: page({
    screen: settingsPage(() => import('./settings/system/SystemPage.vue')),
    breadcrumb: '系统设置 / 系统与数据库状态',
    tab: 'settings',
    entry: { name: '系统与数据库状态', icon: Database, section: 'settings', badge: 'SQLite' },
    tile: { name: '系统与数据库健康', note: '物理数据库占用、守护进程与隐秘访问' },
    link: '系统运维',
  }),
}

export type PageName = keyof typeof PAGES
