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
  const [known, doubts] = [all.filter(isKnown), all.filter((amount) => !isKnown(amount))]
  const tell = (proven: number[] = []): Proven => {
    const valueOf = (amount: AmountRead) =>
      isKnown(amount) ? first(amount) : (proven[doubts.indexOf(amount)] ?? null)
    return { items: items.map(valueOf), total: total ? valueOf(total) : null }
  }
  const open = doubts.filter(({ meanings }) => meanings.length > 1)
  if (!total || !doubts.length || open.length > MOST_DOUBTS) return tell()

  const signed = (amount: AmountRead, minor: number) => (amount === total ? -minor : minor)
  const ofKnown = known.reduce((sum, amount) => sum + signed(amount, first(amount)), 0)
  const fitting = combine(doubts.map(({ meanings }) => meanings)).filter((chosen) => {
    const rest = chosen.reduce((sum, minor, place) => sum + signed(doubts[place]!, minor), ofKnown)
    return rest === 0 || rest === discount
  })
  return tell(fitting.length === 1 ? fitting[0] : [])
}

const first = ({ meanings }: AmountRead) => meanings[0]!

const combine = (choices: number[][]): number[][] =>
  choices.reduce<number[][]>(
    (so, meanings) => so.flatMap((chosen) => meanings.map((meaning) => [...chosen, meaning])),
    [[]],
  )
