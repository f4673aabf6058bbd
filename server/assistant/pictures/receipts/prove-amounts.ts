import type { AmountRead } from '../amounts-read'

export interface Sums {
  items: AmountRead[]
  total?: AmountRead
  /** What was taken off between the items and the total. */
  discount: number
  /** Without any on the whole receipt, there is none to lose. */
  hasPoints: boolean
}

export interface Proven {
  items: (number | null)[]
  total: number | null
}

/** More amounts without a point than this are a bad picture, and would take long to try. */
const MOST_DOUBTS = 12

/** An amount without a point counts only where exactly one meaning makes the items add up to the total. */
export function proveAmounts({ items, total, discount, hasPoints }: Sums): Proven {
  const all = total ? [...items, total] : items
  const isKnown = ({ isClear, isDoubtful }: AmountRead) => isClear || !(hasPoints || isDoubtful)
  const doubts = all.filter((amount) => !isKnown(amount))
  const known = (amount: AmountRead) => (isKnown(amount) ? first(amount) : null)
  const unproven = { items: items.map(known), total: total ? known(total) : null }
  if (!total || !doubts.length || doubts.length > MOST_DOUBTS) return unproven

  const fitting = combine(all.map(({ meanings }) => meanings)).filter((amounts) => {
    const sum = amounts.slice(0, -1).reduce((so, amount) => so + amount, 0)
    return [sum, sum - discount].includes(amounts.at(-1)!)
  })
  if (fitting.length !== 1) return unproven
  return { items: fitting[0]!.slice(0, -1), total: fitting[0]!.at(-1)! }
}

const first = ({ meanings }: AmountRead) => meanings[0]!

const combine = (choices: number[][]): number[][] =>
  choices.reduce<number[][]>(
    (so, meanings) => so.flatMap((chosen) => meanings.map((meaning) => [...chosen, meaning])),
    [[]],
  )
