import { remember } from '@/platform/remember'
import { WEB_ENTRY_ID } from '@/platform/run-mode'

// An invitation that came with the address waits on the device until someone registers with it. The page for borrowed
// browsers keeps none.

const KEY = 'cq_pending_invite'

export function keepInvitation(code: string) {
  if (code.trim() && !WEB_ENTRY_ID) remember(KEY, code.trim().toUpperCase())
}

export const waitingInvitation = () => (WEB_ENTRY_ID ? '' : (localStorage.getItem(KEY) ?? ''))

export const forgetInvitation = () => localStorage.removeItem(KEY)
