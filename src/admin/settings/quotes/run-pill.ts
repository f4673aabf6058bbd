/*
 * Colours a run green for exactly 'SUCCESS' and rose for anything else.
 */
import type { CrawlerRunLog } from '@/protocol/console/quotes'

export const runPill = ({ status }: CrawlerRunLog) =>
  status === 'SUCCESS' ? 'bg-emerald/10 text-emerald' : 'bg-rose-soft text-rose'
