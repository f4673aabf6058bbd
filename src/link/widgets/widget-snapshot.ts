/*
 * Keeps one snapshot of all that the widgets show and hands it to the Android shell. Callers bring
 * only their own part, such as the weather or the figures of the month, and saveWidgetSnapshot
 * lays it over what is stored. Before that, stored figures that no longer hold are reset, so
 * saving one part cannot pass off old amounts of another as current. Amounts are written in the
 * currency of the current book.
 */
import { formatChinaMoment, formatLocalDate, formatLocalMonth } from '@/ledger/calendar'
import { monthName } from '@/ledger/date-names'
import { currencySign, moneyText } from '@/ledger/money-text'
import { androidBridge, askShell } from '@/platform/bridges'
import { remember } from '@/platform/remember'
import { getActiveBookId } from '@/storage/active-book'
import { getCurrentBookCurrency } from '../books/books'
import { readCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { getApiBase } from '../requests/addresses'

/** What the widgets on a phone's home screen show. Amounts are texts for the eye. */
export interface WidgetSnapshot extends MonthFigures, BudgetFigures {
  weather_temp: string
  weather_air: string
  weather_icon: string
  weather_city: string
  weather_district?: string
  /** The place that was asked for. */
  weather_city_pref?: string
  weather_district_pref?: string
  templates: { id: string; name: string; amount: string; icon: string }[]
  /** Whose figures these are, and of when. */
  book_id: string
  /**
   * Includes the year, as in "2026-05", so December of one year is not taken for December of the
   * next.
   */
  month_key: string
  date_key: string
  server_base_url: string
  updated_at: string
}

export interface MonthFigures {
  month_income: string
  month_expense: string
  month_expense_val: number
  month_balance: string
  month_tx_count: string
  today_expense: string
  /**
   * `percentage` is the text to show and `progress` the same share as a whole number.
   */
  top_categories: { name: string; amount: string; icon: string; percentage: string; progress: number }[]
}

export interface BudgetFigures {
  budget_remaining: string
  budget_remaining_val: number
  budget_progress: number
  budget_label: string
  total_budget: string
  daily_avg_budget: string
}

/**
 * Stand in until a snapshot brings templates of its own. Their amounts carry no currency sign,
 * because amountOfTemplate turns them into numbers.
 */
const TEMPLATES = [
  { id: 'tpl_luckin', name: '瑞幸 ¥15', amount: '15.00', icon: '☕' },
  { id: 'tpl_metro', name: '地铁 ¥4', amount: '4.00', icon: '🚇' },
  { id: 'tpl_waimai', name: '外卖 ¥25', amount: '25.00', icon: '🍜' },
]

const NO_WEATHER = { weather_temp: '', weather_air: '', weather_icon: '', weather_city: '' }

/**
 * Worked out at each call, since the key changes with the user. It does not change with the book,
 * which is why the snapshot itself notes its book.
 */
const snapshotKey = () => scopedStorageKey('cq_widget_sync_data', false)

/** What the template brings whose button was pressed. Older shells tell only its name. */
export function amountOfTemplate({ name, template_id }: { name?: string; template_id?: string }) {
  const { templates = TEMPLATES } = readCopy<WidgetSnapshot>(snapshotKey()) ?? {}
  const pressed =
    templates.find(({ id }) => id === template_id) ?? templates.find((template) => template.name === name)
  // "15.00" gives 15. Without a matching template the result is undefined, which is not the same
  // as an amount of 0.
  return pressed && Number(pressed.amount)
}

/** Notes what has changed, and hands the whole to the shell. Figures of another day, month or book are taken off. */
export function saveWidgetSnapshot(changes: Partial<WidgetSnapshot> = {}): WidgetSnapshot {
  const key = snapshotKey()
  const now = new Date()
  const stamps = {
    book_id: getActiveBookId(),
    month_key: formatLocalMonth(now),
    date_key: formatLocalDate(now),
    server_base_url: getApiBase() || location.origin,
    updated_at: formatChinaMoment(now),
  }
  // Later parts win. Defaults fill what a first or incomplete snapshot lacks, changes replace what
  // was stored, and the stamps come last so that neither can bring in an old date or book.
  const snapshot: WidgetSnapshot = {
    ...NO_WEATHER,
    templates: TEMPLATES,
    ...noFigures(stamps.month_key),
    ...withoutPast(readCopy<WidgetSnapshot>(key), stamps),
    ...changes,
    ...stamps,
  }
  const text = remember(key, JSON.stringify(snapshot))
  askShell(() => {
    const shell = androidBridge()
    // A shell that takes data gets the whole snapshot as text; another is merely told to refresh,
    // if it can be.
    if (shell?.updateWidgetData) shell.updateWidgetData(text)
    else shell?.notifyWidgetsRefresh?.()
  }, 'AndroidBridge updateWidgetData error:')
  return snapshot
}

/** An amount of the book, as the widgets write it. */
export function widgetMoney(amount: number): string {
  const currency = getCurrentBookCurrency()
  return `${currencySign(currency)} ${moneyText(amount, currency)}`
}

type Stamps = Pick<WidgetSnapshot, 'book_id' | 'month_key' | 'date_key'>

/**
 * Gives a copy where something must go and leaves the stored object untouched. Weather and
 * templates survive in every case.
 */
function withoutPast(stored: WidgetSnapshot | undefined, { book_id, month_key, date_key }: Stamps) {
  if (!stored) return undefined
  const isOfNow = stored.month_key === month_key && stored.book_id === book_id
  if (!isOfNow) return { ...stored, ...noFigures(month_key) }
  // Within the same month only today's expense is out of date. Saved on 30 December and read on
  // the 31st, it becomes zero while the month's figures stay.
  return stored.date_key === date_key ? stored : { ...stored, today_expense: widgetMoney(0) }
}

/**
 * The return type demands every figure, so a new field in either interface needs its empty value
 * here.
 */
function noFigures(month: string): MonthFigures & BudgetFigures {
  const nothing = widgetMoney(0)
  return {
    month_income: nothing,
    month_expense: nothing,
    month_expense_val: 0,
    month_balance: nothing,
    month_tx_count: '0笔流水',
    today_expense: nothing,
    top_categories: [],
    budget_remaining: nothing,
    budget_remaining_val: 0,
    budget_progress: 0,
    budget_label: `${monthName(month)}暂无预算`,
    total_budget: '未设置预算',
    daily_avg_budget: `日均可用 ${nothing}`,
  }
}
