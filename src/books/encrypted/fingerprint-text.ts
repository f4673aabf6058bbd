// A fingerprint has 64 digits. People read and type them in groups of four, and four groups a line.

export const digitsOf = (text: string) => text.replace(/\s/g, '').toLowerCase()

export const groupsOf = (text: string): string[] => digitsOf(text).match(/.{1,4}/gu) ?? []

export const inLines = (text: string) =>
  groupsOf(text)
    .map((group, place) => (place ? (place % 4 ? ' ' : '\n') : '') + group)
    .join('')

/** By these one tells the devices of one person apart. */
export const firstDigits = (fingerprint: string) => fingerprint.slice(0, 8)
