/** Whatever else an address can do, it doesn't belong in a link. */
export const isWebAddress = (address?: string | null): address is string =>
  /^https?:\/\/[^/]/i.test(address ?? '')
