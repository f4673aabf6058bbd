import type { TransactionRow } from '@/ledger/types'
import type { WorkspaceCommand, WorkspaceFields } from './command'

/**
 * Makes the commands of one form or one row. The same change once more is a repeat: the first attempt may have been saved
 * although it was told to have failed.
 */
export function commandBuilder(book_id: string) {
  let last: { content: string; command: WorkspaceCommand } | undefined

  return function buildWorkspaceCommand(
    action: WorkspaceCommand['action'],
    row?: TransactionRow,
    fields?: WorkspaceFields,
  ): WorkspaceCommand {
    const seen = row && { row_id: row.id, expected_version: row.version }
    const change = { action, book_id, ...seen, ...(fields && { fields }) }
    const content = JSON.stringify(change)
    if (last?.content !== content) {
      const [row_id, operation_id] = [crypto.randomUUID(), crypto.randomUUID()]
      last = { content, command: { row_id, ...change, operation_id } }
    }
    return last.command
  }
}
