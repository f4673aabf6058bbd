const HIDDEN = '····'

/** Without a name and a password. */
const ORIGIN = /^https?:\/\/[^/?#@]+(?=[/?#]|$)/

/** Leaves of an address where it leads. What follows may hold a key: `https://sms.example.com/····`. */
export function maskAddress(address: string): string {
  const [origin] = ORIGIN.exec(address) ?? []
  return origin ? `${origin}/${HIDDEN}` : address && HIDDEN
}

/** Whether something is missing in an address, also when somebody has typed on. */
export const isMaskedAddress = (address: string) => address.includes(HIDDEN)
