import { maskAccount } from '@/shell/login/phone-number'

/** Whose password is asked for. */
export function accountLabel(isSignedIn: boolean, username: string) {
  if (!isSignedIn) return '未登录'
  return username ? maskAccount(username) : '已登录'
}
