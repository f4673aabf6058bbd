import { readSignedInUser } from '@/link/people/signed-in-user'
import { remember } from '@/platform/remember'
import { tellChange } from '@/storage/live'

// How many payments have become records without anybody typing them, on this device and for whoever is signed in.

export function autoRecordCountKey() {
  const { id, username, phone } = readSignedInUser()
  return `cq_auto_count_${id || username || phone || 'guest'}`
}

export const getAutoRecordCount = () =>
  Math.max(0, parseInt(localStorage.getItem(autoRecordCountKey()) ?? '', 10) || 0)

export function setAutoRecordCount(count: number) {
  remember(autoRecordCountKey(), Math.max(0, Math.floor(count)))
  tellChange()
}

export function incrementAutoRecordCount() {
  const count = getAutoRecordCount() + 1
  setAutoRecordCount(count)
  return count
}

/** Once all who used a device shared one count. */
export const forgetSharedCount = () => localStorage.removeItem('cq_auto_count')
