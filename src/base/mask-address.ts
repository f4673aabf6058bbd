const HIDDEN = '····'

/** Without a name and a password. */
const ORIGIN = /^https?:\/\/[^/?#@]+(?=[/?#]|$)/

/** Leaves of an address where it leads. What follows may hold a key: `https://sms.example.com/····`. */
export const maskAddress = (address: string) => address && `${ORIGIN.exec(address)?.[0] ?? ''}/${HIDDEN}`

/** Whether something is missing in an address, also when somebody has typed on. */
export const isMaskedAddress = (address: string) => address.includes(HIDDEN)
