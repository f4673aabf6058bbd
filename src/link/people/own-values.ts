import { Failure } from '@/base/failure'
import { storedUserId } from '@/platform/app-storage'
import { tellChange } from '@/storage/live'
import { makingRoom } from '../copies/making-room'
import { scopedStorageKey } from '../copies/scoped-keys'

/** What people tell of themselves. It stays on this device, each person's under keys of their own. */
const NAMES = [
  'cq_user_profile',
  'cq_user_avatar',
  'cq_emergency_contact',
  'cq_weather_city',
  'cq_weather_district',
] as const

type OwnValue = (typeof NAMES)[number]

export const ownKey = (name: OwnValue) => scopedStorageKey(name, false)

export const readOwn = (name: OwnValue) => localStorage.getItem(ownKey(name)) ?? ''

export function keepOwn(values: Partial<Record<OwnValue, string>>) {
  try {
    for (const [name, value] of Object.entries(values)) {
      makingRoom(() => localStorage.setItem(ownKey(name as OwnValue), value))
    }
  } catch (cause) {
    throw new Failure('本机存储空间不足，这次没有保存。请清理后重试。', { cause })
  } finally {
    tellChange()
  }
}

export function forgetOwn(name: OwnValue) {
  localStorage.removeItem(ownKey(name))
  tellChange()
}

/** Former versions kept one profile for the device. It goes to the first who is signed in. */
export function takeOverFormerProfile() {
  if (!storedUserId()) return
  for (const name of NAMES) {
    const former = localStorage.getItem(name)
    if (former && !readOwn(name)) keepOwn({ [name]: former })
    localStorage.removeItem(name)
  }
}
