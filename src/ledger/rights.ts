import type { OutboxAction, OutboxEntity } from './outbox-event'

/** What a member may do in a book. `manage` is about the members, and `clear` empties the book. */
export type Right = 'view' | 'add' | 'edit' | 'delete' | 'export' | 'manage' | 'clear'

/** What somebody reads who lacks a right. */
export const MISSING: Record<Right, string> = {
  view: '没有查看这个账本的权限',
  add: '没有在这个账本记账的权限',
  edit: '没有修改这个账本的权限',
  delete: '没有在这个账本删除和恢复内容的权限',
  export: '没有导出这个账本的权限',
  manage: '只有账本的主人和管理员可以管理成员',
  clear: '只有账本的主人可以清空它',
}

/** What each change of a record, a category or an account takes. */
export const RIGHTS = { CREATE: 'add', UPDATE: 'edit', DELETE: 'delete' } as const satisfies Record<
  OutboxAction,
  Right
>

/** A counted balance is a new entry in a log, but what it changes is the account. */
export const rightTo = (action: OutboxAction, entity: OutboxEntity) =>
  entity === 'account_adjust' ? 'edit' : RIGHTS[action]
