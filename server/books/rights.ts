import { MISSING, type Right } from '@/ledger/rights'
import type { Capabilities } from '@/protocol/recovery-snapshot'
import { Refusal } from '../requests/refusal'
import type { Membership } from '../requests/membership'

const KEEPS_BOOKS: readonly Right[] = ['view', 'add', 'edit', 'delete', 'export']

/** What each role may do at most. The owner may all of it; of the others each may what their membership allows besides. */
const RIGHTS_OF = new Map<string, readonly Right[]>([
  ['owner', [...KEEPS_BOOKS, 'manage', 'clear']],
  ['admin', [...KEEPS_BOOKS, 'manage']],
  ['editor', KEEPS_BOOKS],
  ['viewer', ['view', 'export']],
])

/** What a membership says of them. */
type Rights = Pick<Membership, 'role' | 'can_add' | 'can_edit' | 'can_delete' | 'can_export'>

/** What a member may do in a book. Nobody else judges it, and a role that is not known may do nothing. */
export function capabilitiesOf(book: Rights): Required<Capabilities> & Record<Right, boolean> {
  const rights = RIGHTS_OF.get(book.role) ?? []
  const may = (right: Right, isAllowed: 0 | 1 = 1) =>
    rights.includes(right) && (book.role === 'owner' || isAllowed === 1)
  return {
    view: may('view'),
    add: may('add', book.can_add),
    edit: may('edit', book.can_edit),
    delete: may('delete', book.can_delete),
    export: may('export', book.can_export),
    manage: may('manage'),
    clear: may('clear'),
    view_attachments: may('view'),
  }
}

export function assertMay(book: Membership, right: Right) {
  if (!capabilitiesOf(book)[right]) throw new Refusal(403, MISSING[right])
}
