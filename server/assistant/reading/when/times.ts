import { twoDigits } from '@/ledger/calendar'
import { countOf } from '../amounts/numbers'
import type { Found } from '../places'

const N = '(\\d{1,2}|[一二两三四五六七八九十]{1,3})'
/** 一点点 is a brand, 一点 a little, and 三点五 an amount: minutes have two digits. */
const OCLOCK = `(?<![\\d.])(?:(?<=[午晨里])|(?!一点(?![半钟])))${N}[点时](?![点心]|[一二三四五六七八九](?![十分刻])|[零一二三四五六七八九\\d]+(?:元|块|万|千))(半|[一三]刻|${N}(?![\\d零一二三四五六七八九十元块毛])分?)?钟?多?`
const CLOCK = new RegExp(`(?<![\\d:])(\\d{1,2}):(\\d{2})(?::\\d{2})?(?!\\d)|${OCLOCK}`, 'g')

/** When people mostly do what they name without a time. */
const USUAL: [words: RegExp, time: string][] = [
  [/夜宵|宵夜|深夜|半夜|夜里/, '22:00'],
  [/凌晨/, '02:00'],
  [/早上|早晨|清晨|[今昨前]早|早[餐饭]/, '08:00'],
  [/上午/, '10:00'],
  [/中午|[午中][餐饭]/, '12:00'],
  [/下午/, '15:00'],
  [/傍晚/, '18:00'],
  [/晚上|[今昨前]晚|昨夜|晚[餐饭]/, '19:00'],
]

/** The times `HH:mm` that a text names exactly. */
export function findTimes(text: string): Found<string>[] {
  return [...text.matchAll(CLOCK)].flatMap((match) => {
    const [, hours, minutes, spokenHours, rest, spokenMinutes] = match
    const hour = hours ? Number(hours) : countOf(spokenHours)
    const minute = hours ? Number(minutes) : minutesOf(rest, spokenMinutes)
    if (hour > 24 || minute > 59) return []
    const before = text.slice(Math.max(0, match.index - 4), match.index)
    const isPast = hour < 12 && isAfternoon(hour, before, !hours)
    const value = `${twoDigits(isPast ? hour + 12 : hour % 24)}:${twoDigits(minute)}`
    return [{ start: match.index, end: match.index + match[0].length, value }]
  })
}

export const usualTime = (text: string) => USUAL.find(([words]) => words.test(text))?.[1]

/** 三点 alone is in the afternoon, but 夜里两点 and 03:00 are not. */
function isAfternoon(hour: number, before: string, isSpoken: boolean): boolean {
  if (/凌晨|早|上午/.test(before)) return false
  if (/晚|夜/.test(before)) return hour > 4
  return /下午|傍晚/.test(before) || (isSpoken && hour > 0 && hour < 6)
}

function minutesOf(rest = '', spoken?: string): number {
  if (spoken) return countOf(spoken)
  return { 半: 30, 一刻: 15, 三刻: 45 }[rest] ?? 0
}
