import {
  Bell,
  CalendarClock,
  ChartNoAxesColumn,
  CreditCard,
  FileInput,
  Lightbulb,
  LockKeyhole,
  LogOut,
  Medal,
  Megaphone,
  NotebookTabs,
  ReceiptText,
  Rocket,
  ScanLine,
  Settings,
  Smartphone,
  UserRound,
  Zap,
  type LucideIcon,
} from '@lucide/vue'
import type { MineDestination, MinePageModel } from './mine-page'

interface Entry {
  to: MineDestination
  icon: LucideIcon
  label: string
  /** What stands beside or below the label. */
  hint?: (m: MinePageModel) => string
  /** Marks what is new there. */
  news?: (m: MinePageModel) => string | false
  /** Where the entry belongs; everywhere when absent. */
  where?: (m: MinePageModel) => boolean
}

const unreadText = ({ notifUnreadCount: unread }: MinePageModel) => unread > 0 && `${unread}未读`

const wornText = ({ equippedBadgesList: worn }: MinePageModel) =>
  worn.length ? `${worn.length}枚佩戴` : '未佩戴'

const versionText = ({ hasUpdate, latestVersionStr, currentVersionStr }: MinePageModel) =>
  hasUpdate ? `升级至 ${latestVersionStr}` : `${currentVersionStr} (最新)`

const pointsText = ({ currentPoints: points }: MinePageModel) =>
  points === undefined ? '—' : `${points.toLocaleString('en')}分`

export const QUICK_ENTRIES: Entry[] = [
  {
    to: 'points',
    icon: Zap,
    label: '积分中心',
    hint: pointsText,
  },
  {
    to: 'notifications',
    icon: Bell,
    label: '消息中心',
    hint: (m) => unreadText(m) || '已更新',
    news: unreadText,
  },
  { to: 'badges', icon: Medal, label: '我的徽章', hint: wornText },
  { to: 'export', icon: ChartNoAxesColumn, label: '导出数据' },
  { to: 'settings', icon: Settings, label: '系统设置' },
]

const MENU: { title?: string; entries: Entry[] }[] = [
  {
    entries: [
      { to: 'books', icon: NotebookTabs, label: '我的账本', hint: () => '管理切换' },
      { to: 'invoices', icon: ReceiptText, label: '发票助手', hint: () => '抬头管理' },
    ],
  },
  {
    entries: [
      {
        to: 'notifications',
        icon: Megaphone,
        label: '系统通知与公告',
        hint: () => '历史通知',
        news: unreadText,
      },
      { to: 'accountSettings', icon: CreditCard, label: '收支账户设置' },
      { to: 'plans', icon: CalendarClock, label: '定时记账' },
      { to: 'autoTracking', icon: ScanLine, label: '无感自动记账' },
      { to: 'lockSettings', icon: LockKeyhole, label: '本机锁与隐私' },
      { to: 'settings', icon: Settings, label: '系统设置' },
    ],
  },
  {
    entries: [
      { to: 'help', icon: Lightbulb, label: '使用帮助与技巧' },
      {
        to: 'appUpdate',
        icon: Smartphone,
        label: '客户端 App 下载',
        hint: () => '获取客户端',
        where: (m) => m.isPureWeb,
      },
      {
        to: 'appUpdate',
        icon: Rocket,
        label: '在线版本更新',
        hint: versionText,
        news: (m) => m.hasUpdate && 'NEW',
        where: (m) => !m.isPureWeb,
      },
      { to: 'login', icon: UserRound, label: '切换账号 / 登录设置', hint: (m) => m.currentPhoneMask },
      { to: 'signOut', icon: LogOut, label: '退出登录' },
    ],
  },
  {
    title: '数据自主与本地维护',
    entries: [
      {
        to: 'import',
        icon: FileInput,
        label: '导入账单明细 CSV (支持历史账单)',
        hint: () => '去导入',
      },
    ],
  },
]

export const menuOf = (m: MinePageModel) =>
  MENU.map(({ title, entries }) => ({ title, entries: entries.filter(({ where }) => where?.(m) ?? true) }))
