import type { Chance } from './chance'

export type Ideas = ReturnType<typeof createIdeas>

/** How the notes of a settled debt begin. */
export const SETTLED = '结清'

/** What people write down. No two of them leave the same behind: what somebody saw tells how new it was. */
export function createIdeas(chance: Chance) {
  let count = 0

  return {
    newNumber: () => ++count,
    newNotes: () => `第${++count}笔`,
    newAmount: () => ++count * 100 + chance.between(0, 99),
    newOrder: () => ++count + 1_000,
    someTime: () => `${chance.between(10, 23)}:${chance.between(10, 59)}:00`,
    /** Much is bought on the same days. */
    someDay: () => `2027-0${chance.between(1, 3)}-${chance.pick([10, 17, 24])}`,
  }
}

export const inYuan = (minor: number) => (minor / 100).toFixed(2)
export const inMinor = (yuan: string | number) => Math.round(Number(yuan) * 100)
