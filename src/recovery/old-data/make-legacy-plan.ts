import { canonicalJson } from '@/base/canonical-json'
import { sha256 } from '@/base/sha256'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import type { LegacyRecoveryPlan } from '@/storage/old-data/import-recovery-plan'
import { newEvent } from '@/storage/outbox'
import type { LegacyPreviewRow } from './prepare-legacy-recovery'

/** What a preview would write. */
export async function makeLegacyPlan(
  judged: LegacyPreviewRow[],
  { book, latest_seq }: RecoverySnapshot,
  isHere: (id: string) => boolean,
): Promise<Omit<LegacyRecoveryPlan, 'user_id' | 'expected_revision'>> {
  const ready = judged.filter(({ status }) => status === 'READY')
  const existing = judged.filter(({ status }) => status === 'EXISTS')
  const content = {
    book_id: book.id,
    rows: existing.flatMap(({ stored }) => (isHere(stored!.id) ? [] : stored!)),
    material: [...ready, ...existing].map(({ item }) => item),
  }
  const events = ready.map(({ row }) => newEvent('CREATE', row!) as RecordEvent)
  const payloads = events.map(({ payload }) => payload)
  const digest = await sha256(new TextEncoder().encode(canonicalJson({ ...content, payloads })))
  return { ...content, events, plan_id: `legacy-${digest}`, server_observed_seq: latest_seq }
}
