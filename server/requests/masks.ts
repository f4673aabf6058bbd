import { joinNumber } from '@/base/join-number'
import { maskAddress } from '@/base/mask-address'
import { maskPhones } from '@/base/mask-phones'
import type { Guarded } from '@/protocol/console/guarded'

// What operators read in place of what they have not unlocked.

export const guardFigure = (figure: number, isUnlocked: boolean): Guarded => (isUnlocked ? figure : '¥ ····')

/** The same for several, by their names. */
export const guardFigures = <Name extends string>(figures: Record<Name, number>, isUnlocked: boolean) =>
  Object.fromEntries(
    Object.entries<number>(figures).map(([name, figure]) => [name, guardFigure(figure, isUnlocked)]),
  ) as Record<Name, Guarded>

/** A note, or the tags. Where there is none, nothing is hidden. */
export const guardText = (text: string, isUnlocked: boolean) => (isUnlocked || !text ? text : '····')

/** Where the server asks. Some services take their key in the address. */
export const guardAddress = (address: string, isUnlocked: boolean) =>
  isUnlocked ? address : maskAddress(address)

/** The name that somebody signs in with: only if it is a phone number does it need a mask. */
export const guardPhone = (name: string, isUnlocked: boolean) => (isUnlocked ? name : maskPhones(name))

/**
 * Whether a search finds such a name. Whoever sees only a part of a number must not find the rest by trying: a whole number
 * finds all that look like it.
 */
export const findsPhone = (name: string, typed: string, isUnlocked: boolean) =>
  guardPhone(name, isUnlocked).includes(guardPhone(joinNumber(typed), isUnlocked))
