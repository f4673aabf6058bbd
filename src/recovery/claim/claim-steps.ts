import type { OutboxEvent } from '@/ledger/outbox-event'
import { changeFace, DEEDS, type RecordFace } from '../record-face'
import { isHeld, type OfflineClaimItem } from './claim-report'

/** A step as its row shows it. */
export interface ClaimStep {
  item: OfflineClaimItem
  face: RecordFace
  deed: string
}

const ENDED = { COMPLETED: '云端已完成', CANCELLED: '已取消' }
const ORDER: OfflineClaimItem['state'][] = [
  'REVIEW',
  'FAILED',
  'PROCESSING',
  'READY',
  'COMPLETED',
  'CANCELLED',
]

/** What is held up comes first, by its reasons, and what has long been settled last. The package knows their names. */
export function claimSteps(items: OfflineClaimItem[], events: OutboxEvent[]): ClaimStep[] {
  const packed = new Map(events.map((event) => [event.sync_id, event]))
  const reasons = [...new Set(items.map(({ reason }) => reason))]
  const rank = ({ state, reason }: OfflineClaimItem) =>
    ORDER.indexOf(state) * items.length + (isHeld({ state }) ? reasons.indexOf(reason) : 0)
  return [...items]
    .sort((a, b) => rank(a) - rank(b))
    .map((item) => {
      const { state, date, action } = item
      const deed = DEEDS[action]
      const ended = state === 'COMPLETED' || state === 'CANCELLED' ? [ENDED[state]] : []
      const { facts, ...face } = changeFace(packed.get(item.sync_id)!)
      return { item, deed, face: { ...face, facts: [...(date ? [date, deed] : facts), ...ended] } }
    })
}

const MOST_NAMED = 2

/** The records of the steps, each once, as a sentence names them. */
export function namesOf(steps: ClaimStep[]): string {
  const names = [...new Set(steps.map(({ face }) => `“${face.title}”`))]
  const others = names.length > MOST_NAMED ? `等 ${names.length} 项` : ''
  return names.slice(0, MOST_NAMED).join('、') + others
}
