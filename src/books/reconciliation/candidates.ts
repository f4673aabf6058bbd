import { parseCents } from '@/ledger/cents'
import { DAY_MS } from '@/ledger/dates'
import { toTenThousandths } from '@/ledger/money'
import { inBatches, type SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import type { StatementRow } from './statement'

/** All of them have cents, as the statement does. */
export const STATEMENT_CURRENCIES = ['CNY', 'USD', 'EUR', 'HKD'] as const

/** Which records a statement is compared with. */
export interface MatchScope {
  currency: (typeof STATEMENT_CURRENCIES)[number]
  dateToleranceDays: number
  /** Empty for all accounts. */
  accountId: string
}

/** A record that could be the payment of a row. */
export interface LedgerCandidate {
  id: string
  date: string
  amount: string
  type: string
  merchant: string
  category: string
  /** In days. */
  dateDifference: number
  merchantEqual: boolean
}

/** A row of the statement while its records are looked for. */
interface Payment {
  row: StatementRow
  day: number
  merchant: string
  candidates: LedgerCandidate[]
}

const MOST_CANDIDATES = 20

export const { compare: compareIds } = new Intl.Collator()

/**
 * Finds the records that could be the payment of each row, the likeliest first. Amount, direction and day decide; the
 * merchant only puts them in order. The ledger is looked through once, however long the statement is.
 */
export function* findLedgerCandidates(
  rows: StatementRow[],
  ledger: TransactionRow[],
  { currency, dateToleranceDays, accountId }: MatchScope,
): SlicedWork<Map<string, LedgerCandidate[]>> {
  const candidates = new Map<string, LedgerCandidate[]>()
  const payments = new Map<number, Payment[]>()
  yield* inBatches(rows, (row) => {
    if (row.rejected) return
    const payment = { row, day: dayOf(row.date), merchant: normalizeMerchant(row.merchant), candidates: [] }
    candidates.set(row.id, payment.candidates)
    const cents = Number(parseCents(row.amount)) * signOf(row.type)
    const others = payments.get(cents)
    if (others) others.push(payment)
    else payments.set(cents, [payment])
  })

  yield* inBatches(ledger, (record) => {
    const alike = payments.get(centsOf(record) * signOf(record.type))
    if (!alike || record.currency !== currency || (accountId && record.account_id !== accountId)) return
    const day = dayOf(record.trans_date)
    let name: string | undefined
    for (const payment of alike) {
      const dateDifference = Math.abs(day - payment.day)
      if (dateDifference > dateToleranceDays) continue
      name ??= normalizeMerchant(merchantOf(record))
      offer(payment, record, dateDifference, name !== '' && name === payment.merchant)
    }
  })
  return candidates
}

/** Merchants that differ only in width, case, spaces or punctuation become the same. */
export const normalizeMerchant = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/[\p{P}\p{Z}\s]/gu, '')
    .toLowerCase()

function offer(
  { row, candidates }: Payment,
  record: TransactionRow,
  dateDifference: number,
  merchantEqual: boolean,
) {
  const { id, trans_date: date, category_name } = record
  const { amount, type } = row
  const merchant = merchantOf(record)
  const category = category_name ?? ''
  const candidate = { id, date, amount, type, merchant, category, dateDifference, merchantEqual }

  let place = candidates.length
  while (place && isLikelier(candidate, candidates[place - 1]!)) place -= 1
  candidates.splice(place, 0, candidate)
  if (candidates.length > MOST_CANDIDATES) candidates.pop()
}

const merchantOf = (record: TransactionRow) => record.notes || record.raw_notes || record.tag || ''

const isLikelier = (a: LedgerCandidate, b: LedgerCandidate) =>
  (Number(b.merchantEqual) - Number(a.merchantEqual) ||
    a.dateDifference - b.dateDifference ||
    compareIds(a.id, b.id)) < 0

/** What was spent is below zero. A transfer is no payment, and no row is worth nothing. */
const signOf = (type: string) => (type === 'INCOME' ? 1 : type === 'EXPENSE' ? -1 : 0)
const centsOf = (record: TransactionRow) => record.amount_minor ?? Number(toTenThousandths(record)) / 100
const dayOf = (date: string) => Date.parse(date) / DAY_MS
