/** Takes the spaces, signs and country code off a number, however it was typed or pasted. */
export function normalizePhone(text: string): string {
  const digits = text.replace(/[\s\-+()]/g, '')
  return digits.length > 11 && digits.startsWith('86') ? digits.slice(2) : digits
}

export const isPhone = (normalized: string) => /^\d{11}$/.test(normalized)

/** People sign in by mobile number or by user name. */
export function loginName(account: string): string {
  const typed = account.trim()
  const isMobile = /^(\+?86)?1\d{10}$/.test(typed.replace(/[\s-]/g, ''))
  return isMobile ? normalizePhone(typed) : typed
}

export const maskAccount = (account: string) => (isPhone(account) ? maskMiddle(account) : account)

export const maskMiddle = (phone: string) => `${phone.slice(0, 3)}****${phone.slice(-4)}`
