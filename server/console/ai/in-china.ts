import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'

/** The same moment with the clock of UTC+8 in front, for pages that show the text as it stands. */
export const inChina = (moment: string) => `${formatLocalDate(moment)}T${formatChinaTime(moment)}+08:00`
