/** What someone gets back, or owes when negative. */
export interface Balance {
  id: string
  balance: bigint
}

export interface Transfer {
  from: string
  to: string
  amount: bigint
}

/** Beyond so many people the best way takes too long to find. */
const MOST_COMPARED = 12

/** The fewest transfers that even out balances whose sum is nothing. */
export function evenOut(balances: Balance[]): Transfer[] {
  const open = balances.filter(({ balance }) => balance)
  const circles = open.length > MOST_COMPARED ? [open] : findCircles(open)
  return circles.flatMap(evenOutCircle)
}

/** Whoever owes most pays whoever gets most: one transfer fewer than there are people. */
function evenOutCircle(circle: Balance[]): Transfer[] {
  const left = circle.map((person) => ({ ...person }))
  const transfers: Transfer[] = []
  while (left.some(({ balance }) => balance)) {
    const to = left.reduce((most, person) => (person.balance > most.balance ? person : most))
    const from = left.reduce((least, person) => (person.balance < least.balance ? person : least))
    const amount = to.balance < -from.balance ? to.balance : -from.balance
    transfers.push({ from: from.id, to: to.id, amount })
    to.balance -= amount
    from.balance += amount
  }
  return transfers
}

/** As many groups as possible that come out even by themselves: each spares a transfer. */
function findCircles(people: Balance[]): Balance[][] {
  // A set of people is a number with a bit for each of them. `counts` says how many circles lie within a set.
  const everyone = 2 ** people.length - 1
  const sums = [0n]
  const counts = [0]
  for (let set = 1; set <= everyone; set++) {
    const last = 31 - Math.clz32(set)
    sums[set] = sums[set ^ (1 << last)]! + people[last]!.balance
    const within = people.map((_, index) => (set & (1 << index) ? counts[set ^ (1 << index)]! : 0))
    counts[set] = Math.max(...within) + Number(!sums[set])
  }

  const circles: Balance[][] = []
  for (let set = everyone; set;) {
    if (!sums[set]) circles.push([])
    const wanted = counts[set]! - Number(!sums[set])
    const index = people.findIndex((_, at) => set & (1 << at) && counts[set ^ (1 << at)] === wanted)
    circles.at(-1)!.push(people[index]!)
    set ^= 1 << index
  }
  return circles
}
