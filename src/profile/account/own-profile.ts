import { hasStoredUser } from '@/link/login/credentials'
import { readNote, readProfile } from '@/link/people/local-profile'
import { readOwn } from '@/link/people/own-values'
import { readSignedInUser } from '@/link/people/signed-in-user'
import { isPhone, maskAccount } from '@/shell/login/phone-number'

/** The phone number of the account, else the one noted here. */
export function resolveBoundPhone(): string {
  const { phone, username } = readSignedInUser()
  return [phone || username, readProfile().phone].find((text = '') => isPhone(text)) ?? ''
}

/** How the application calls and shows whoever is signed in. */
export function readPerson() {
  const { nickname, username = '', avatar_url } = readSignedInUser()
  const typed = readNote('cq_user_profile').nickname
  const isSignedIn = hasStoredUser()
  return {
    isSignedIn,
    name: isSignedIn
      ? typed || nickname || maskAccount(username) || '禾禾记账用户'
      : '未登录 (点击登录/注册)',
    account: isSignedIn ? maskAccount(username) : '未登录',
    avatar: readOwn('cq_user_avatar') || avatar_url || '',
  }
}
