/** A copy as it would travel over the wire: absent members are gone, and what a screen watches is plain data again. */
export const plainCopy = <T>(value: T): T => JSON.parse(JSON.stringify(value))
