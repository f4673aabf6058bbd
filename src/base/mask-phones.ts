/** Leaves of each phone number in a text what its owner knows it by: `138****0001`. */
export const maskPhones = (text: string) => text.replace(/\b(\d{3})\d{4}(\d{4})\b/g, '$1****$2')
