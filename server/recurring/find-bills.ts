import type { SlicedWork } from '@/base/slices'
import { payeeKey } from './payee'
import { findRhythm, type Rhythm } from './rhythm'

/** An expense, as far as it tells of a bill. */
export interface Charge {
  day: string
  amount_minor: number
  /** Who was paid, and what for. */
  payee: string[]
}

export interface FoundBill extends Rhythm {
  merchant_name: string
  payee: string
  amount_minor: number
}

/** Prices rise, and a line costs a little more in one month than in the other. */
const NEARLY = 1.25
const FEW = 3
const LATEST = 3
const LONGEST_NAME = 40

export const isNearly = (one: number, other: number) => Math.max(one, other) <= NEARLY * Math.min(one, other)

/** Finds what returns in a steady rhythm for nearly the same amount. */
export function* findBills(charges: Charge[], today: string): SlicedWork<FoundBill[]> {
  const found: FoundBill[] = []
  for (const ofPayee of groupByPayee(charges)) {
    for (const alike of groupByAmount(ofPayee, NEARLY)) {
      yield
      const bill = readBill(alike, today)
      if (bill) found.push(bill)
      else found.push(...(yield* findByPrice(alike, today)))
    }
  }
  return found
}

/**
 * Similar bills of one payee, or a bill beside other things bought there, are told apart by their exact prices. Of many
 * prices one always seems to return.
 */
function* findByPrice(charges: Charge[], today: string): SlicedWork<FoundBill[]> {
  const found: FoundBill[] = []
  for (const alike of groupByAmount(charges, 1)) {
    if (alike.length * FEW < charges.length) continue
    yield
    const bill = readBill(alike, today)
    if (bill) found.push(bill)
  }
  return found
}

function groupByPayee(charges: Charge[]): Charge[][] {
  const groups = new Map<string, Charge[]>()
  for (const charge of charges) {
    const name = charge.payee[0]!.toLowerCase()
    const group = groups.get(name)
    if (group) group.push(charge)
    else groups.set(name, [charge])
  }
  return [...groups.values()].filter((group) => group.length > 1)
}

/** Each amount lies within the tolerance of the one before. */
function groupByAmount(charges: Charge[], tolerance: number): Charge[][] {
  const groups: Charge[][] = []
  for (const charge of [...charges].sort((a, b) => a.amount_minor - b.amount_minor)) {
    const group = groups.at(-1)
    if (group && charge.amount_minor <= tolerance * group.at(-1)!.amount_minor) group.push(charge)
    else groups.push([charge])
  }
  return groups
}

/** The charges stand in the order of their amounts. */
function readBill(charges: Charge[], today: string): FoundBill | undefined {
  if (!isNearly(charges[0]!.amount_minor, charges.at(-1)!.amount_minor)) return undefined
  const days = new Map<string, number>()
  for (const { day, amount_minor } of charges) days.set(day, (days.get(day) ?? 0) + amount_minor)
  const inOrder = [...days].sort(([a], [b]) => (a < b ? -1 : 1))
  const rhythm = findRhythm(
    inOrder.map(([day]) => day),
    today,
  )
  if (!rhythm) return undefined

  const amounts = inOrder.slice(-LATEST).map(([, amount]) => amount)
  const name = charges.map(({ payee }) => payee).reduce(sharedStart)
  return {
    merchant_name: [...name.join(' ')].slice(0, LONGEST_NAME).join(''),
    payee: payeeKey(name),
    amount_minor: amounts.sort((a, b) => a - b)[Math.floor(amounts.length / 2)]!,
    ...rhythm,
  }
}

function sharedStart(one: string[], other: string[]): string[] {
  const end = one.findIndex((word, place) => word.toLowerCase() !== other[place]?.toLowerCase())
  return end < 0 ? one : one.slice(0, end)
}
