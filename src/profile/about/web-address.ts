/** Whatever else an address can do, it doesn't belong in a link. */
export const isWebAddress = (address?: string | null) => /^https?:\/\/[^/]/i.test(address ?? '')
