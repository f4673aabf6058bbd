import type { Guarded } from '@/protocol/console/guarded'

// What operators read in place of what they have not unlocked.

export const guardFigure = (figure: number, isUnlocked: boolean): Guarded => (isUnlocked ? figure : '¥ ····')

/** A note, or the tags. Where there is none, nothing is hidden. */
export const guardText = (text: string, isUnlocked: boolean) => (isUnlocked || !text ? text : '····')

/** The name that somebody signs in with: only if it is a phone number does it need a mask. */
export const guardPhone = (name: string, isUnlocked: boolean) =>
  isUnlocked ? name : name.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')
