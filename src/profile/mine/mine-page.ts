import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { PullDone } from '@/ui/list/use-pull'
import type { Badge } from '../badges/catalogue'

/** What other screens the tab leads to. */
export type MineDestination =
  | 'profile'
  | 'login'
  | 'points'
  | 'notifications'
  | 'badges'
  | 'export'
  | 'settings'
  | 'books'
  | 'invoices'
  | 'accountSettings'
  | 'plans'
  | 'lockSettings'
  | 'help'
  | 'appUpdate'
  | 'import'
  | 'autoTracking'
  | 'dress'
  | 'signOut'

/** What opens them: a row without its door in the table of tabs would lead nowhere. */
export type MineDoors = Record<MineDestination, () => void>

/** Everything that the page shows. */
export interface MinePageModel {
  currentTheme: SkinTheme
  currentDisplayName: string
  /** The account, without the middle of its phone number. */
  currentPhoneMask: string
  /** An emoji, or the address of a picture. */
  avatar: string
  hasToken: boolean
  /** Nothing until the whole book is here. */
  stats?: { total_days: number; total_transactions: number }
  hasPunchedToday: boolean
  /** Both are missing until the server has told. */
  continuousPunchDays: number | undefined
  currentPoints: number | undefined
  /** In the order of their slots: the first one gives its title. */
  equippedBadgesList: Badge[]
  notifUnreadCount: number
  /** No shell around the page, which could be updated. */
  isPureWeb: boolean
  currentVersionStr: string
  latestVersionStr: string
  hasUpdate: boolean
}

export interface MinePageActions {
  handlePunch(): void
  handlePullRefresh(done: PullDone): void
  navigate(to: MineDestination): void
}
