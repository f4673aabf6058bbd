/*
 * Fills the home page with the sample records, grouped by day and summed up once when the module
 * loads. The model is computed anew when the skin or the hiding of amounts changes. The formatters
 * get the same `hidden` ref as the model, so one switch reaches both. Opening the assets leads to
 * their sample page through `openAssets`; most other actions only call `explain`.
 */
import { computed, ref, type Ref } from 'vue'
import { createHomeFormatters } from '@/home/home-formatters'
import type { LedgerHomeActions, LedgerHomeModel } from '@/home/ledger-home'
import { weekdayName } from '@/ledger/calendar'
import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { TransactionRow } from '@/ledger/types'
import { SAMPLE_RECORDS, sumOf } from './samples'

const MONTH = '2026-11'

const totalsOf = (records: TransactionRow[]) => ({
  total_expense: sumOf(records.filter(({ type }) => type === 'EXPENSE')),
  total_income: sumOf(records.filter(({ type }) => type === 'INCOME')),
})

/**
 * A set keeps the order of first appearance, so the days come out newest first because the records
 * are listed that way.
 */
const days = [...new Set(SAMPLE_RECORDS.map(({ trans_date }) => trans_date))].map((date_str) => {
  const items = SAMPLE_RECORDS.filter(({ trans_date }) => trans_date === date_str)
  return { date_str, display_date: date_str, weekday: weekdayName(date_str), ...totalsOf(items), items }
})
/**
 * The whole month comes to 144 spent and 6500 earned.
 */
const summary = { days, ...totalsOf(SAMPLE_RECORDS) }

export function useSampleHome(currentTheme: Ref<SkinTheme>, explain: () => void, openAssets: () => void) {
  const hidden = ref(false)

  const m = computed<LedgerHomeModel>(() => ({
    currentTheme: currentTheme.value,
    activeBook: { name: '示例账本' },
    syncLabel: '已同步',
    syncDotClass: 'bg-emerald-500',
    currentYear: MONTH.slice(0, 4),
    currentMonth: MONTH.slice(5),
    isHideAmount: hidden.value,
    summary,
    localReadError: false,
    loading: false,
    hasOlderMonths: false,
    loadingOlder: false,
    nextMonthToLoadLabel: '',
    selectedYearMonth: MONTH,
    listScope: 'preview',
    isSharedBook: false,
  }))

  const a: LedgerHomeActions = {
    // The assets are the one destination that leads anywhere from here.
    navigate: (to) => (to === 'open-asset' ? openAssets() : explain()),
    openSync: explain,
    openSearch: explain,
    openCalendar: explain,
    openMonthPicker: explain,
    toggleHideAmount: () => (hidden.value = !hidden.value),
    handlePullRefresh: (done) => done(),
    handleMainScroll() {},
    remove: explain,
  }

  const f = createHomeFormatters({
    hidden,
    activeBook: ref(),
    selectedYearMonth: ref(MONTH),
    summary: ref(),
  })

  return { m, a, f }
}
