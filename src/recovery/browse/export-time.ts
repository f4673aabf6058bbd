import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'

/** To the minute: a package is known by the moment at which it was made. */
export const exportTime = (moment: string) =>
  `${formatLocalDate(moment)} ${formatChinaTime(moment).slice(0, 5)}`
