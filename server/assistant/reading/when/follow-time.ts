import type { Item } from '../items'
import { isIn, type Found, type Place } from '../places'
import type { DaysNamed } from './days'
import { usualTime } from './times'

/** A sentence in lower case, with the days and times that it names. */
export interface Told {
  text: string
  days: DaysNamed[]
  times: Found<string>[]
  /** Where it is said that it was the same on each of several days. */
  repeats: Place[]
}

export interface When {
  date: string
  /** Nothing when the sentence doesn't tell. */
  time?: string
}

/** Tells when one item after the other was: what was said once holds for those that follow. */
export function followTime({ text, days, times }: Told, firstDay: string) {
  let former: When = { date: firstDay }
  return (item: Item): When => {
    const day = days.filter(isIn(item)).at(-1)?.value
    const carried = !day || day === former.date ? former.time : undefined
    const time = times.find(isIn(item))?.value ?? usualTime(text.slice(item.start, item.end)) ?? carried
    former = { date: day ?? former.date, time }
    return former
  }
}
