/*
 * Describes the settings page as data: groups in their order, each with its rows, and for a row
 * what it opens or switches. Rows hold only names. A `value` is a key into what `useSettings`
 * computes, a `switch` a key into its switches, and `page` and `screen` name what is to be opened,
 * so the table itself stays constant while the page changes. Links take another way in: they carry
 * a section, and `findSection` looks up the row that has it.
 */
import {
  ArrowLeftRight,
  CalendarDays,
  ChartLine,
  ChartNoAxesColumn,
  ChartPie,
  ClipboardList,
  Clock,
  Cloud,
  Eye,
  FileDown,
  FileText,
  Gift,
  Globe,
  House,
  Info,
  Landmark,
  LayoutGrid,
  Link,
  Lock,
  NotebookTabs,
  Paintbrush,
  Palette,
  RotateCcw,
  ScrollText,
  Server,
  ShieldCheck,
  ShieldLock,
  Smartphone,
  Tag,
  Timer,
  Trash2,
  Volume2,
  AlarmClock,
  UserRound,
  Zap,
  type LucideIcon,
} from '@lucide/vue'
import type { SettingsSection } from '@/shell/settings-sections'

/** Pages and dialogs of the settings themselves. */
export type SettingsPageName =
  | 'calendar'
  | 'monthStartDay'
  | 'defaultType'
  | 'soundHaptic'
  | 'reminders'
  | 'serverAddress'
  | 'syncStatus'
  | 'clearRecords'
  | 'permissions'
  | 'clearCaches'
  | 'invitation'

/** Screens of other rooms, which the application opens. */
export type SettingsScreen =
  | 'profile'
  | 'family'
  | 'categories'
  | 'tagSettings'
  | 'accountSettings'
  | 'plans'
  | 'lockSettings'
  | 'chartSettings'
  | 'cashFlow'
  | 'reconciliation'
  | 'encryptedDrafts'
  | 'exportData'
  | 'importBills'
  | 'recycleBin'
  | 'migration'
  | 'openApi'
  | 'versionHistory'
  | 'about'
  | 'autoTracking'
  | 'skins'
  | 'templates'
  | 'widgets'

/**
 * These rows flip something in place instead of opening it. The names are the keys of the
 * `switches` record in `useSettings`, so a name added here needs its `isOn` and `toggle` there
 * before the types fit again.
 */
export type SettingsSwitch = 'hideAmount' | 'bookEntry'

/** What stands at the right of a row that tells how things are. */
export type SettingsValues = Record<
  'monthStartDay' | 'defaultType' | 'skin' | 'connection' | 'sync',
  SettingsValue
>

/**
 * Only the label is required. The month row gives nothing else, the skin may add a tag, and the
 * sync row adds a dot, which `syncLightOf` picks together with its label.
 */
export interface SettingsValue {
  /**
   * Finished text with its unit, such as `1日` when no first day of the month is stored.
   */
  label: string
  /** Classes of the dot before it. */
  dot?: string
  /** Marks the row after its name. */
  tag?: string
}

/**
 * All but the icon and the text is optional to the type, so nothing in it checks that exactly one
 * of `page`, `screen` and `switch` is given. Whoever adds a row has to see to that.
 */
export interface SettingsRow {
  icon: LucideIcon
  text: string
  hint?: string
  /**
   * Names the entry to look up, not the text itself, so the label can change while the row stays
   * the same. Text that never changes goes into `note`.
   */
  value?: keyof SettingsValues
  /** What always stands there. */
  note?: string
  /** A row has one of these three. */
  page?: SettingsPageName
  /**
   * Need not resemble the section of the same row: 定时记账 opens `plans` but is found by links as
   * `scheduled`.
   */
  screen?: SettingsScreen
  /**
   * The rows that have one carry no section, so `findSection` does not lead to them.
   */
  switch?: SettingsSwitch
  /** By which links find the row. */
  section?: SettingsSection
  /** It destroys something. */
  warns?: true
}

export interface SettingsGroup {
  /**
   * Left out only by the first group, which holds nothing but the account row.
   */
  caption?: string
  /** Of the tiles behind its icons. */
  tone: 'brand' | 'purple' | 'amber' | 'rose' | 'emerald' | 'sky' | 'slate'
  /**
   * Shown order and search order are one: a section should stand in a single row, because a second
   * row with it would not be found.
   */
  rows: SettingsRow[]
}

/** Everything that can be set. Whoever builds a page adds its line. */
export const SETTINGS: SettingsGroup[] = [
  {
    tone: 'brand',
    rows: [{ icon: UserRound, text: '账号设置', screen: 'profile', section: 'user_profile' }],
  },
  {
    caption: '功能设置',
    tone: 'purple',
    rows: [
      { icon: LayoutGrid, text: '类别设置', screen: 'categories', section: 'category_settings' },
      { icon: Tag, text: '标签设置', screen: 'tagSettings', section: 'tag_settings' },
      {
        icon: Link,
        text: '收支账户',
        hint: '设置记账时可选择的账户',
        screen: 'accountSettings',
      },
      { icon: CalendarDays, text: '日历设置', page: 'calendar', section: 'calendar_settings' },
      {
        icon: Clock,
        text: '每月开始于',
        value: 'monthStartDay',
        page: 'monthStartDay',
        section: 'month_start_day',
      },
      {
        icon: FileText,
        text: '默认记账类型',
        value: 'defaultType',
        page: 'defaultType',
        section: 'default_type',
      },
      { icon: ChartPie, text: '图表页设置', screen: 'chartSettings', section: 'chart_settings' },
    ],
  },
  {
    caption: '高级与特权功能',
    tone: 'amber',
    rows: [
      { icon: House, text: '家庭账单', screen: 'family' },
      { icon: Zap, text: '无感自动记账', screen: 'autoTracking' },
      { icon: Globe, text: '多端极速记账 OpenAPI', note: 'iOS/安卓/鸿蒙', screen: 'openApi' },
    ],
  },
  {
    caption: '个性化设置',
    tone: 'rose',
    rows: [
      { icon: Palette, text: '个性装扮', value: 'skin', screen: 'skins', section: 'theme_dress' },
      { icon: Volume2, text: '声音与触感', page: 'soundHaptic', section: 'sound_haptic' },
      { icon: AlarmClock, text: '定时提醒', page: 'reminders', section: 'reminders' },
    ],
  },
  {
    caption: '数据安全',
    tone: 'emerald',
    rows: [
      {
        icon: ShieldLock,
        text: '家庭加密协作草稿',
        screen: 'encryptedDrafts',
        section: 'encrypted_collaboration',
      },
      { icon: ChartLine, text: '离线现金流沙盘', screen: 'cashFlow', section: 'cash_flow' },
      { icon: Landmark, text: '银行账单核对', screen: 'reconciliation', section: 'reconciliation' },
      { icon: ChartNoAxesColumn, text: '导出数据', screen: 'exportData', section: 'export_data' },
      {
        icon: FileDown,
        text: '导入账单',
        hint: '支持微信、支付宝、网银等账单批量导入',
        screen: 'importBills',
      },
      { icon: Lock, text: '解锁密码', screen: 'lockSettings', section: 'security_lock' },
      { icon: Eye, text: '隐藏总金额', hint: '开启后，默认隐藏首页总收支金额', switch: 'hideAmount' },
      {
        icon: RotateCcw,
        text: '数据恢复',
        hint: '可恢复近30天删除的记账数据',
        screen: 'recycleBin',
        section: 'data_recovery',
      },
      {
        icon: ArrowLeftRight,
        text: '数据迁移',
        hint: '支持类别下数据批量迁移',
        screen: 'migration',
        section: 'data_migration',
      },
      {
        icon: Server,
        text: '四端服务器连接配置',
        hint: '配置云端后端地址，实现 Web/桌面/App/小程序共享同一数据库',
        value: 'connection',
        page: 'serverAddress',
      },
      {
        icon: Cloud,
        text: '云端互通',
        hint: '四端实时互通、本地事务队列与数据安全池状态',
        value: 'sync',
        page: 'syncStatus',
      },
      {
        icon: Trash2,
        text: '清空所有记账流水',
        hint: '清空当前账本所有记账明细，需输入密码安全核验',
        note: '谨慎操作',
        page: 'clearRecords',
        warns: true,
      },
    ],
  },
  {
    caption: '快捷使用',
    tone: 'sky',
    rows: [
      { icon: Timer, text: '定时记账', screen: 'plans', section: 'scheduled' },
      {
        icon: NotebookTabs,
        text: '分账本快捷入口',
        hint: '开启后，可在首页顶部快速切换账本',
        switch: 'bookEntry',
      },
      { icon: Smartphone, text: '桌面小部件', screen: 'widgets' },
      {
        icon: ClipboardList,
        text: '模板记账「小组件」',
        hint: '添加模板后通过小组件快捷记账',
        screen: 'templates',
        section: 'template_widget',
      },
    ],
  },
  {
    caption: '系统设置',
    tone: 'slate',
    rows: [
      { icon: ShieldCheck, text: '系统权限', page: 'permissions' },
      { icon: Paintbrush, text: '清除缓存', page: 'clearCaches' },
      { icon: Gift, text: '邀请好友', page: 'invitation', section: 'invite' },
    ],
  },
  {
    caption: '关于与软件信息',
    tone: 'purple',
    rows: [
      { icon: ScrollText, text: '更新日志', note: '版本演进记录', screen: 'versionHistory' },
      { icon: Info, text: '关于 禾禾记账', screen: 'about' },
    ],
  },
]

/**
 * Flattens the groups in order and gives the first row with that section, so `scheduled` finds
 * 定时记账. The `!` only satisfies the type checker: a section that no row carries gives `undefined`
 * at run time. A test in `settings.test.ts` goes through `settingsSectionKeys` to catch a key
 * without its row.
 */
export const findSection = (section: SettingsSection) =>
  SETTINGS.flatMap(({ rows }) => rows).find((row) => row.section === section)!
