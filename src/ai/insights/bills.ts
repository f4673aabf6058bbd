import { compareTexts } from '@/base/compare-texts'
import { deviceDate } from '@/ledger/calendar'
import { currencyExponent } from '@/ledger/money'
import type { BillCadence, RecurringBill } from '@/protocol/recurring-bills'

/** What a cadence is called, and how many charges of it a month has. */
const RHYTHMS: Record<BillCadence, { name: string; aMonth: number }> = {
  DAILY: { name: '每日', aMonth: 30 },
  WEEKLY: { name: '每周', aMonth: 4.33 },
  BIWEEKLY: { name: '每双周', aMonth: 2.16 },
  MONTHLY: { name: '每月', aMonth: 1 },
  QUARTERLY: { name: '每季度', aMonth: 1 / 3 },
  SEMIANNUAL: { name: '每半年', aMonth: 1 / 6 },
  YEARLY: { name: '每年', aMonth: 1 / 12 },
}

export const CADENCES = Object.keys(RHYTHMS) as BillCadence[]

export const cadenceLabel = (cadence: BillCadence) => RHYTHMS[cadence].name

export const isMonitored = ({ state }: RecurringBill) => state !== 'PAUSED' && state !== 'CANCELLED'

export const recurringBillAmount = (bill: RecurringBill) => bill.amount_median || bill.amount_min || 0

/** What a bill costs in so many months. A yearly one costs in twelve just what it says, not twelve rounded parts. */
function costIn(months: number, bill: RecurringBill, currency: string): number {
  const unit = 10 ** currencyExponent(currency)
  return Math.round(recurringBillAmount(bill) * RHYTHMS[bill.cadence].aMonth * months * unit) / unit
}

export const monthlyEquivalent = (bill: RecurringBill, currency: string) => costIn(1, bill, currency)

/** What the bills that are followed cost a month. */
export const monthlyTotal = (bills: RecurringBill[], currency: string) => totalIn(1, bills, currency)
export const yearlyTotal = (bills: RecurringBill[], currency: string) => totalIn(12, bills, currency)

const totalIn = (months: number, bills: RecurringBill[], currency: string) =>
  bills.filter(isMonitored).reduce((sum, bill) => sum + costIn(months, bill, currency), 0)

/** The days on which the charge was expected have passed, by the device's calendar. */
export function isRecurringBillOverdue({ state, next_window }: RecurringBill, today = deviceDate()) {
  const expected = next_window?.end || next_window?.start
  return ['ACTIVE', 'CONFIRMED'].includes(state) && Boolean(expected) && expected! < today
}

export interface BillView {
  filter: 'all' | 'active' | 'paused'
  search: string
  byAmount: boolean
}

export const FILTERS: Record<BillView['filter'], (bill: RecurringBill) => boolean> = {
  all: () => true,
  active: isMonitored,
  paused: ({ state }) => state === 'PAUSED',
}

export function shownBills(bills: RecurringBill[], { filter, search, byAmount }: BillView): RecurringBill[] {
  const wanted = search.trim().toLowerCase()
  const found = bills.filter(
    (bill) => FILTERS[filter](bill) && bill.merchant_name.toLowerCase().includes(wanted),
  )
  return byAmount
    ? found.sort((a, b) => recurringBillAmount(b) - recurringBillAmount(a))
    : found.sort((a, b) => compareTexts(dueOf(a), dueOf(b)))
}

/** The charge that comes next stands first, and what nobody follows stands last. */
const dueOf = (bill: RecurringBill) => (isMonitored(bill) ? bill.next_window?.start || '9998' : '9999')
