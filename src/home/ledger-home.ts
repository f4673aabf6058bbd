import type { ComponentPublicInstance } from 'vue'
import type { Book, Creator, DayGroup, MonthView, TransactionRow } from '@/ledger/types'
import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { PullDone } from '@/ui/list/use-pull'

/** What other screens the home page leads to, by the event that asks for them. */
export const HOME_DESTINATIONS = [
  'open-family',
  'open-books',
  'open-notifications',
  'open-ai',
  'open-dress',
  'open-bill',
  'open-budget',
  'open-asset',
  'open-more',
  'open-import',
  'open-sync',
] as const

export type HomeDestination = (typeof HOME_DESTINATIONS)[number]

/** Everything that the home page shows. */
export interface LedgerHomeModel {
  currentTheme: SkinTheme
  activeBook?: Pick<Book, 'name' | 'is_shared' | 'member_count'>
  /** The header names the book, and leads to the others. */
  namesBook?: boolean
  syncLabel?: string
  /** The end of the label says what to do. */
  isLoginDue?: boolean
  /** Classes for the colour and the movement of the dot beside it. */
  syncDotClass?: string
  hasUnreadNotifications?: boolean
  currentYear: string
  /** Two digits. */
  currentMonth: string
  isHideAmount: boolean
  /** The person has taken the calendar's button away. */
  hidesCalendar?: boolean
  /** Without sums as long as nobody can tell them. */
  summary?: Pick<MonthView, 'days'> & Partial<Pick<MonthView, 'total_income' | 'total_expense'>>
  /** The book is still on its way to this device. */
  isBookAwaited?: boolean
  localReadError: boolean
  loading: boolean
  hasOlderMonths: boolean
  loadingOlder: boolean
  nextMonthToLoadLabel: string
  selectedYearMonth: string
  /** Whose list this is: with another one the list starts again from its top. */
  listScope: string
  isSharedBook: boolean
}

/** Everything that can be done on the home page. What is missing has no button. */
export interface LedgerHomeActions {
  openMonthPicker?(): void
  toggleHideAmount?(): void
  handleMainScroll(event: Event): void
  handlePullRefresh(done: PullDone): void
  handleTouchStart?(event: TouchEvent): void
  handleTouchEnd?(event: TouchEvent): void
  reloadPageAfterReadError?(): void
  loadPreviousMonth?(): void
  openEdit?(row: TransactionRow): void
  remove(row: TransactionRow): void
  navigate(to: HomeDestination): void
  openSync?(): void
  openSearch?(): void
  openCalendar?(): void
  bindPull?: BindElement
  bindMain?: BindElement
  bindBottom?: BindElement
}

/** Hears which part of the page is there now, as a template reference. */
export type BindElement = (part: Element | ComponentPublicInstance | null) => void

export interface LedgerHomeFormatters {
  formatMoney(value?: number): string
  /** Whoever recorded it, as they are called now. */
  creatorOf(row: TransactionRow): Creator | undefined
  splitMoneyParts(value?: number): { integer: string; decimal: string }
  formatDisplayDate(date: string): string
  formatWeekday(date: string, fallback: string): string
  shouldShowMonthDivider(day: DayGroup, index: number): boolean
  getMonthDividerText(date: string): string
}
