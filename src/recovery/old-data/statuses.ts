import type { Verdict } from './judge-legacy-item'

/** In the order in which they are counted. */
export const STATUSES: { value: Verdict['status']; text: string; tint: string }[] = [
  { value: 'READY', text: '可恢复', tint: 'bg-gain' },
  { value: 'EXISTS', text: '已存在', tint: 'bg-faint' },
  { value: 'REVIEW', text: '需核对', tint: 'bg-amber-bright' },
  { value: 'REJECTED', text: '已拒绝', tint: 'bg-rose' },
]
