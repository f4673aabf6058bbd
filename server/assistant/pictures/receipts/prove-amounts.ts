import { isClear, type AmountRead } from '../amounts-read'

export interface Sums {
  items: AmountRead[]
  total?: AmountRead
  /** What was taken off between the items and the total. */
  discount: number
}

export interface Proven {
  items: (number | null)[]
  total: number | null
}

/** More amounts without a point than this are a bad picture, and would take long to try. */
const MOST_DOUBTS = 12

/**
 * Whatever could be meant in two ways counts only where exactly one of them makes the items add up to the total. Receipts
 * without any point have none to lose.
 */
export function proveAmounts({ items, total, discount }: Sums): Proven {
  const all = total ? [...items, total] : items
  if (!all.some(isClear)) return { items: items.map(first), total: total ? first(total) : null }
  const doubts = all.filter((amount) => !isClear(amount))
  const known = (amount: AmountRead) => (isClear(amount) ? first(amount) : null)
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
