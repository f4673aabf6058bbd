import { createLucideIcon } from '@lucide/vue'

/** An old coin: what stands beside points. */
export const PointsSign = createLucideIcon('points-sign', [
  ['circle', { cx: '12', cy: '12', r: '10', key: 'rim' }],
  ['rect', { x: '8.5', y: '8.5', width: '7', height: '7', rx: '1', key: 'hole' }],
])
