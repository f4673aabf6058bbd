import { ownKey } from '@/link/people/own-values'
import { remember } from '@/platform/remember'
import { isNativeShell } from '@/platform/run-mode'

const KEY = 'cq_last_phone'
const PLACEHOLDERS = ['', 'null', 'undefined']

/** The account used last. A browser may be anybody's: only an app on one's own device greets by name. */
export function readLastAccount(): string {
  if (!isNativeShell()) return ''
  const account = localStorage.getItem(KEY)?.trim() ?? ''
  if (!PLACEHOLDERS.includes(account)) return account
  localStorage.removeItem(KEY)
  return ''
}

export const rememberAccount = (account: string) => remember(KEY, account)
export const forgetAccount = () => localStorage.removeItem(KEY)
export const rememberAvatar = (address?: string | null) =>
  address && remember(ownKey('cq_user_avatar'), address)
