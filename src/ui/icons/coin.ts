import { createLucideIcon } from '@lucide/vue'

/** The sign of points: an old coin. */
export const Coin = createLucideIcon('coin', [
  ['circle', { cx: 12, cy: 12, r: 10 }],
  ['rect', { x: 8.5, y: 8.5, width: 7, height: 7, rx: 1 }],
])
