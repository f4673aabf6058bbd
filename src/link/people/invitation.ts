import type { InviteInfo } from '@/protocol/people'
import { isOnlyHere, resolveServerUrl } from '../requests/addresses'
import { ask } from '../requests/ask'

export const fetchInviteInfo = () => ask('GET /api/auth/invite-info', {}, '获取专属邀请码失败')

/** Where friends register with a code. */
export const inviteLink = (code: string, { share_url }: Partial<InviteInfo> = {}) =>
  resolveServerUrl(share_url || `/?invite=${encodeURIComponent(code)}#/`)

/** What others can open in place of an address that only this device can, as far as the server knows. */
export async function addressForOthers(address: string): Promise<string> {
  if (!isOnlyHere(address)) return address
  const { share_url } = await fetchInviteInfo().catch((): Partial<InviteInfo> => ({}))
  return share_url ? new URL(share_url).origin : address
}
