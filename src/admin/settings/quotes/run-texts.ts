import { deviceDate, deviceTime } from '@/ledger/calendar'
import type { CrawlerRunLog } from '@/protocol/console/quotes'

/** By the clock of the device, to the second. */
export function runTime(time: string): string {
  const date = new Date(time)
  return `${deviceDate(date)} ${deviceTime(date)}`
}

export const runPill = ({ status }: CrawlerRunLog) =>
  status === 'SUCCESS' ? 'bg-emerald/10 text-emerald' : 'bg-rose-soft text-rose'
