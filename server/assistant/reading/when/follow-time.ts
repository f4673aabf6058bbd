import type { Item } from '../items'
import { blankOut, isIn, type Found, type Place } from '../places'
import { isAboutDay, tellsOfSomeDay, type DaysNamed } from './days'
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
  /** Whether a time was named, but not its day. */
  isGuess: boolean
  /** Nothing when the sentence doesn't tell. */
  time?: string
}

/** Tells when one item after the other was: what was said once holds for those that follow. */
export function followTime({ text, days, times }: Told, first: When) {
  const dayless = blankOut(text, days)
  let former = first
  return (item: Item): When => {
    const day = days.filter(isIn(item)).at(-1)
    const isOpen = !day && tellsOfSomeDay(dayless.slice(item.start, item.end))
    const date = day?.value ?? (isOpen ? first.date : former.date)
    const isGuess = day ? isAboutDay(text.slice(day.start, day.end)) : isOpen || former.isGuess
    const carried = date === former.date ? former.time : undefined
    const time = times.find(isIn(item))?.value ?? usualTime(text.slice(item.start, item.end)) ?? carried
    former = { date, isGuess, time }
    return former
  }
}
