import { formatLocalDate } from '@/ledger/calendar'
import type { PointsCenter } from '@/protocol/points'
import { readCopy, writeCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { ask } from '../requests/ask'

interface DatedCenter extends PointsCenter {
  /** The day of the answer: what it says about today's check-in holds for that day only. */
  punch_status_date: string
}

const NOTHING_YET: DatedCenter = {
  points: 0,
  has_punched_today: false,
  continuous_punch_days: 0,
  punch_status_date: '',
}

const centerKey = () => scopedStorageKey('cq_points_center', false)

/** What is known on this device. */
export function getPointsCenter(today = formatLocalDate()): PointsCenter {
  const { punch_status_date, ...center } = readCopy<DatedCenter>(centerKey()) ?? NOTHING_YET
  return { ...center, has_punched_today: center.has_punched_today && punch_status_date === today }
}

export const keepPointsCenter = (center: PointsCenter) =>
  writeCopy(centerKey(), { ...center, punch_status_date: formatLocalDate() } satisfies DatedCenter)

export const fetchPointsCenter = async (): Promise<PointsCenter> =>
  (await ask('GET /api/points/center', {}, '积分暂不可用')).data

/** The daily check-in. The server knows the streak and what it is worth. */
export const signInForPoints = () =>
  ask('POST /api/points/sign-in', {}, '签到失败', { switched: '账号已切换，请在原账号核对签到结果' })
