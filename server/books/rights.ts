import type { Capabilities } from '@/protocol/recovery-snapshot'
import { Refusal } from '../requests/refusal'
import type { Membership } from './books'

/** What a member may do in a book. Only those who look on may not change it. */
export function capabilitiesOf({ role }: Membership): Required<Capabilities> {
  const writes = role !== 'viewer'
  return { view: true, add: writes, edit: writes, delete: writes, view_attachments: true }
}

export function assertMayEdit(book: Membership) {
  if (!capabilitiesOf(book).edit) throw new Refusal(403, '没有修改这个账本的权限')
}
