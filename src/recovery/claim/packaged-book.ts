import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import { compareOutboxEvents, eventEntityIds } from '@/storage/changes/outbox-order'
import { draftsIn } from '@/storage/claims/open-matters'
import type { SourceReceipt } from '@/storage/claims/sources'
import { buildConflictGroups, type ConflictGroup } from '@/storage/conflicts/conflict-groups'
import type { EntryDraft } from '@/storage/store/meta-values'
import type { PackageData, PackedAttachment } from '../package/recovery-package'

/** What a package has of one book, as the lost device left it. */
export interface PackagedBook {
  id: string
  events: OutboxEvent[]
  /** The records that those changes are about, as they stood after them, with the other legs of their transfers. */
  rows: TransactionRow[]
  /** What somebody would have had to decide there. */
  questions: ConflictGroup[]
  drafts: EntryDraft[]
  receipts: SourceReceipt[]
  images: PackedAttachment[]
}

const ENTITIES: unknown[] = ['transaction', 'account_adjust', 'account', 'category']
const ACTIONS: unknown[] = ['CREATE', 'UPDATE', 'DELETE']

/** `events` are those of the book's changes that matter now. */
export function packagedBook(data: PackageData, id: string, events: OutboxEvent[]): PackagedBook {
  const isOfBook = ({ book_id }: { book_id: string }) => book_id === id
  if (!events.every(isUnderstood)) throw new Failure('原始操作的账本或类型无效，不能猜测归属')
  const changed = new Set(events.flatMap(eventEntityIds))
  const batches = new Set(events.flatMap(({ payload }) => (payload as TransactionRow).batch_id || []))
  const isConcerned = ({ id: rowId, batch_id }: TransactionRow) =>
    changed.has(rowId) || batches.has(batch_id ?? '')
  return {
    id,
    events,
    rows: data.transactions.filter((row) => isOfBook(row) && isConcerned(row) && !isDeletedRow(row)),
    questions: buildConflictGroups(
      id,
      [...events].sort(compareOutboxEvents),
      data.conflicts.filter(isOfBook),
    ),
    drafts: draftsIn(data.meta, id),
    receipts: data.meta.filter(({ key }) => key.startsWith(`source:${id}:`)) as SourceReceipt[],
    images: data.local_attachments.filter(isOfBook),
  }
}

const isUnderstood = ({ sync_id, action, entity_type, book_id, payload }: OutboxEvent) =>
  payload?.book_id === book_id &&
  ENTITIES.includes(entity_type) &&
  ACTIONS.includes(action) &&
  sync_id.length <= 255
