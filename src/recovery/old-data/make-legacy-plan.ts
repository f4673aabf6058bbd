/*
 * Sorts judged rows into two kinds of writing: new records become CREATE events, and records that
 * the server has but this device lacks become plain rows. The plan also carries the revision and
 * sequence that the preview was based on.
 */
import { canonicalJson } from '@/base/canonical-json'
import { sha256 } from '@/base/sha256'
import { getUserKey } from '@/platform/app-storage'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import type { LegacyRecoveryPlan } from '@/storage/old-data/import-recovery-plan'
import { newEvent } from '@/storage/outbox'
import type { TargetBook } from './judge-legacy-item'
import type { LegacyPreviewRow } from './prepare-legacy-recovery'

/** What a preview would write, unless that is nothing. */
export async function makeLegacyPlan(
  judged: LegacyPreviewRow[],
  { snapshot, isHere }: TargetBook,
  expected_revision: string,
): Promise<LegacyRecoveryPlan | undefined> {
  const ready = judged.filter(({ status }) => status === 'READY')
  const existing = judged.filter(({ status }) => status === 'EXISTS')
  // An empty list vanishes in flatMap, so records that are already here drop out.
  const rows = existing.flatMap(({ stored }) => (isHere(stored!.id) ? [] : stored!))
  const events = ready.map(({ row }) => newEvent('CREATE', row!) as RecordEvent)
  if (!rows.length && !events.length) return undefined

  const book_id = snapshot.book.id
  const material = [...ready, ...existing].map(({ item }) => item)
  const payloads = events.map(({ payload }) => payload)
  // The hash covers payloads, not whole events. Two previews with the same content thus share one
  // plan_id, and the second is known as a replay.
  const content = new TextEncoder().encode(canonicalJson({ book_id, rows, payloads, material }))
  return {
    plan_id: `legacy-${await sha256(content)}`,
    user_id: getUserKey(),
    book_id,
    expected_revision,
    rows,
    events,
    material,
    server_observed_seq: snapshot.latest_seq,
  }
}
