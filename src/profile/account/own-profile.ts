import { hasStoredUser } from '@/link/login/credentials'
import { keepOwn, readOwn } from '@/link/people/own-values'
import { readSignedInUser } from '@/link/people/signed-in-user'
import { isPhone, maskAccount } from '@/shell/login/phone-number'

export const GENDERS = ['男', '女', '保密'] as const

/** What people note about themselves. It stays on this device. */
export interface LocalProfile {
  nickname: string
  gender: (typeof GENDERS)[number]
  phone: string
  wechat: string
}

const DEFAULTS: LocalProfile = { nickname: '禾禾萌友', gender: '保密', phone: '', wechat: '' }

export const readProfile = (): LocalProfile => ({ ...DEFAULTS, ...readNote('cq_user_profile') })

export const changeProfile = (change: Partial<LocalProfile>) =>
  keepOwn({ cq_user_profile: JSON.stringify({ ...readNote('cq_user_profile'), ...change }) })

/** What was noted; nothing when it can't be read. */
export function readNote<Note = LocalProfile>(
  name: 'cq_user_profile' | 'cq_emergency_contact',
): Partial<Note> {
  try {
    return JSON.parse(readOwn(name) || '{}') ?? {}
  } catch {
    return {}
  }
}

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
