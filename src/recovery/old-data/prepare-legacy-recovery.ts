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
  /** The book as the server has it, with the records that it was asked about. */
  snapshot: RecoverySnapshot
  asked: string[]
  identity: SessionIdentity
  /** Missing when there is nothing to write. */
  plan?: LegacyRecoveryPlan
}

export const SWITCHED = '账号或账本已切换，请重新预览'

const MOST_IDS = 200

export async function prepareLegacyRecovery(
  backup: LegacyBackup,
  choices: LegacyChoices,
): Promise<LegacyRecoveryPreview> {
  const identity = captureIdentity()
  if (backup.user_key && ![identity.userId, 'guest'].includes(backup.user_key)) {
    throw new Failure('备份属于不同账号，请切回原账号后恢复')
  }
  const items = groupLegacyItems(backup)
  const sourceBooks = [...new Set(items.map(({ source_book }) => source_book))].sort()
  const chosenBook = sourceBooks.length > 1 ? choices.sourceBook : sourceBooks[0]
  const found = chosenBook
    ? await judgeItems(
        items.filter(({ source_book }) => source_book === chosenBook),
        choices,
      )
    : await putOff(items, choices)
  assertSameBook(identity, SWITCHED)
  return { ...found, sourceBooks, identity }
}

type Found = Omit<LegacyRecoveryPreview, 'sourceBooks' | 'identity'>

async function putOff(items: LegacyItem[], { bookId }: LegacyChoices): Promise<Found> {
  const verdict = { status: 'REVIEW', reason: '来源包含多个账本，请先选择需要恢复的来源账本' } as const
  const rows = items.map((item) => ({ item, ...verdict }))
  return { rows, asked: [], snapshot: await readLegacySnapshot(bookId, []) }
}

async function judgeItems(items: LegacyItem[], { bookId, mappings }: LegacyChoices): Promise<Found> {
  const ids = await Promise.all(items.map((item) => targetIdOf(item, bookId)))
  const asked = ids.filter((id) => id !== undefined)
  // What waits here goes first, so that it does not change the book between the preview and the yes.
  await syncNow()
  const snapshot = await readLegacySnapshot(bookId, asked)
  const expected_revision = await loadRecoveryRevision(bookId)
  const open = await openRecords(bookId)
  const isHere = (id: string) => getActiveRow(id, bookId) !== undefined

  const book = { snapshot, mappings, open, isHere }
  const rows = items.map((item, index) => ({ item, ...judgeLegacyItem(item, ids[index], book) }))
  return { rows, asked, snapshot, plan: await makeLegacyPlan(rows, book, expected_revision) }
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
