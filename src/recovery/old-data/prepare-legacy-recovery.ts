import { Failure } from '@/base/failure'
import { assertSameBook } from '@/link/books/same-book'
import { joinSnapshots } from '@/link/recovery/read-evidence'
import { fetchRecoverySnapshot } from '@/link/sync/recovery-requests'
import { syncNow } from '@/link/sync/sync-engine'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { eventEntityIds } from '@/storage/changes/outbox-order'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import type { LegacyRecoveryPlan } from '@/storage/old-data/import-recovery-plan'
import { loadRecoveryRevision } from '@/storage/old-data/recovery-import'
import { listOutbox } from '@/storage/outbox'
import { loadConflictGroups } from '@/storage/settle-conflicts'
import { getActiveRow } from '@/storage/views'
import { reportedPlans } from '../reported-plans'
import { judgeLegacyItem, type Verdict } from './judge-legacy-item'
import type { LegacyBackup } from './legacy-backup'
import { groupLegacyItems, targetIdOf, type LegacyItem } from './legacy-items'
import { makeLegacyPlan } from './make-legacy-plan'
import type { LegacyMappings } from './normalize-legacy-row'

export interface LegacyChoices {
  /** The book into which old data shall go. */
  bookId: string
  /** The old book from which it comes, where there are several. */
  sourceBook: string
  mappings: LegacyMappings
}

export interface LegacyPreviewRow extends Verdict {
  item: LegacyItem
}

/** What would become of old data. Nothing is written yet. */
export interface LegacyRecoveryPreview {
  rows: LegacyPreviewRow[]
  /** All that the old data names. */
  sourceBooks: string[]
  /** The book as the server has it, with the records in question. */
  snapshot: RecoverySnapshot
  canApply: boolean
}

interface PreparedRecovery {
  plan: LegacyRecoveryPlan
  /** Which records the server was asked about. */
  asked: string[]
  identity: SessionIdentity
  expires_at: number
}

/** A person may take their time over it: whatever changes meanwhile is noticed. */
export const preparedRecoveries = reportedPlans<LegacyRecoveryPreview, PreparedRecovery>(
  '恢复预览已失效或被修改，请重新核对',
)

export const SWITCHED = '账号或账本已切换，请重新预览'

const MOST_IDS = 200

export async function prepareLegacyRecovery(
  backup: LegacyBackup,
  { bookId, sourceBook, mappings }: LegacyChoices,
): Promise<LegacyRecoveryPreview> {
  const identity = captureIdentity()
  const current = async <T>(answer: Promise<T>): Promise<T> => {
    const value = await answer
    assertSameBook(identity, SWITCHED)
    return value
  }
  if (backup.user_key && ![identity.userId, 'guest'].includes(backup.user_key)) {
    throw new Failure('备份属于不同账号，请切回原账号后恢复')
  }

  const items = groupLegacyItems(backup)
  const sourceBooks = [...new Set(items.map(({ source_book }) => source_book))].sort()
  const [onlyBook] = sourceBooks
  const chosenBook = sourceBooks.length > 1 ? sourceBook : onlyBook
  if (!chosenBook) {
    const verdict = { status: 'REVIEW', reason: '来源包含多个账本，请先选择需要恢复的来源账本' } as const
    const rows = items.map((item) => ({ item, ...verdict }))
    return { rows, sourceBooks, snapshot: await current(readLegacySnapshot(bookId, [])), canApply: false }
  }

  const chosen = items.filter(({ source_book }) => source_book === chosenBook)
  const ids = await current(Promise.all(chosen.map((item) => targetIdOf(item, bookId))))
  const asked = ids.filter((id) => id !== undefined)
  // What waits here goes first, so that it does not change the book between the preview and the yes.
  await current(syncNow())
  const snapshot = await current(readLegacySnapshot(bookId, asked))
  const expected_revision = await current(loadRecoveryRevision(bookId))
  const open = await current(openRecords(bookId))
  const isHere = (id: string) => getActiveRow(id, bookId) !== undefined

  const rows = chosen.map((item, index) => ({
    item,
    ...judgeLegacyItem(item, ids[index], { snapshot, mappings, open, isHere }),
  }))
  const plan = await current(makeLegacyPlan(rows, snapshot, isHere))
  const canApply = plan.rows.length + plan.events.length > 0
  const preview = { rows, sourceBooks, snapshot, canApply }
  if (!canApply) return preview
  return preparedRecoveries.keep(preview, {
    plan: { ...plan, user_id: identity.userId, expected_revision },
    asked,
    identity,
    expires_at: Infinity,
  })
}

/** The records as the server holds them at one moment, however many there are. */
export async function readLegacySnapshot(bookId: string, ids: string[]): Promise<RecoverySnapshot> {
  const pages: RecoverySnapshot[] = []
  for (let from = 0; from < Math.max(1, ids.length); from += MOST_IDS) {
    pages.push(await fetchRecoverySnapshot(bookId, ids.slice(from, from + MOST_IDS)))
  }
  return joinSnapshots(pages, '云端数据在核对期间已变化，请重新预览')
}

/** The records of which a change waits here, or about which somebody has to decide. */
async function openRecords(bookId: string): Promise<Set<string>> {
  const groups = await loadConflictGroups(bookId)
  const waiting = listOutbox().filter(({ book_id }) => book_id === bookId)
  return new Set([...waiting.flatMap(eventEntityIds), ...groups.flatMap(({ entity_ids }) => entity_ids)])
}
