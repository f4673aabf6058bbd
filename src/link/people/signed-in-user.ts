import { appStorage } from '@/platform/app-storage'
import type { StoredUser } from '@/protocol/people'

/** Who is signed in on this device, as the server described them at the login. Nobody has nothing. */
export function readSignedInUser(): Partial<StoredUser> {
  try {
    return JSON.parse(appStorage.getItem('cq_user') ?? '{}') ?? {}
  } catch {
    return {}
  }
}
