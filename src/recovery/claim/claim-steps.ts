import type { OutboxEvent } from '@/ledger/outbox-event'
import { changeFace, DEEDS, type RecordFace } from '../record-face'
import type { OfflineClaimItem } from './claim-report'

/** A step as its row shows it. */
export interface ClaimStep {
  item: OfflineClaimItem
  face: RecordFace
  deed: string
}

const FATES: Partial<Record<OfflineClaimItem['state'], string>> = {
  COMPLETED: '云端已完成',
  CANCELLED: '已取消',
}
/** Whatever is held up comes before them all. */
const ORDER: OfflineClaimItem['state'][] = ['READY', 'COMPLETED', 'CANCELLED']

/** The steps as they are read, with the names that the package gives them. */
export function claimSteps(items: OfflineClaimItem[], events: OutboxEvent[]): ClaimStep[] {
  const packed = new Map(events.map((event) => [event.sync_id, event]))
  return [...items]
    .sort((a, b) => ORDER.indexOf(a.state) - ORDER.indexOf(b.state))
    .map((item) => {
      const deed = DEEDS[item.action]
      const { facts, ...face } = changeFace(packed.get(item.sync_id)!)
      const about = item.date ? [item.date] : facts.slice(1)
      return { item, deed, face: { ...face, facts: [...about, FATES[item.state] ?? deed] } }
    })
}

const MOST_NAMED = 2

/** The records of the steps, each once, as a sentence names them. */
export function namesOf(steps: ClaimStep[]): string {
  const names = [...new Set(steps.map(({ face }) => `“${face.title}”`))]
  const others = names.length > MOST_NAMED ? `等 ${names.length} 项` : ''
  return names.slice(0, MOST_NAMED).join('、') + others
}
