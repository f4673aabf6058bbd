import { keepOwn, readOwn } from './own-values'
import { readSignedInUser } from './signed-in-user'

export const GENDERS = ['男', '女', '保密'] as const

/** What people note about themselves. It stays on this device. */
export interface LocalProfile {
  nickname: string
  gender: (typeof GENDERS)[number]
  phone: string
  wechat: string
}

const DEFAULTS: LocalProfile = { nickname: '禾禾萌友', gender: '保密', phone: '', wechat: '' }

/** Whoever has noted no nickname goes by the one of the account, as everywhere else. */
export function readProfile(): LocalProfile {
  const nickname = readSignedInUser().nickname || DEFAULTS.nickname
  const profile = { ...DEFAULTS, nickname, ...readNote('cq_user_profile') }
  // Former versions noted the number without its middle: the account's own says more.
  return /\*/.test(profile.phone) ? { ...profile, phone: '' } : profile
}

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
