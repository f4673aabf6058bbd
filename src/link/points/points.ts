import { codeOf, Failure } from '@/base/failure'
import { formatLocalDate } from '@/ledger/calendar'
import type { PointsCenterInfo } from '@/protocol/points'
import { readCopy, writeCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { CONFLICT, NO_ANSWER } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { markCheckIn } from './check-in-marks'

type Figure = 'points' | 'continuous_punch_days' | 'makeup_card_count'

/** Whoever has 600 points has not 0 of them until the server has told: what nobody knows yet is missing. */
export type KnownPoints = Omit<PointsCenterInfo, Figure> & Partial<Pick<PointsCenterInfo, Figure>>

type DatedCenter = KnownPoints & {
  /** The day of the answer: what it says about that day holds for no other. */
  punch_status_date: string
}

const NOTHING_YET: DatedCenter = {
  has_punched_today: false,
  exchange_catalog: [],
  tasks: [],
  punch_status_date: '',
}

const SWITCHED = { switched: '账号已切换，请在原账号核对积分' }

const centerKey = () => scopedStorageKey('cq_points_center', false)

/** What is known on this device. */
export function getPointsCenter(today = formatLocalDate()): KnownPoints {
  const { punch_status_date, ...center } = { ...NOTHING_YET, ...readCopy<DatedCenter>(centerKey()) }
  return punch_status_date === today ? center : { ...center, has_punched_today: false, tasks: [] }
}

export function keepPointsCenter(center: KnownPoints) {
  markCheckIn(center.has_punched_today)
  writeCopy(centerKey(), { ...center, punch_status_date: formatLocalDate() } satisfies DatedCenter)
}

export const fetchPointsCenter = async (): Promise<PointsCenterInfo> =>
  (await ask('GET /api/points/center', {}, '积分暂不可用')).data

/** The check-ins of a month, `YYYY-MM`. What else the answer tells is kept with the rest. */
export async function fetchPointsCalendar(month: string) {
  const { data } = await ask('GET /api/points/calendar', { query: { month } }, '打卡月历暂不可用')
  const { continuous_punch_days, makeup_card_count } = data
  const known = readCopy<DatedCenter>(centerKey())
  if (known) writeCopy(centerKey(), { ...known, continuous_punch_days, makeup_card_count })
  return data
}

/** The daily check-in. The server knows the streak and what it is worth. */
export async function signInForPoints() {
  try {
    const answer = await ask('POST /api/points/sign-in', {}, '签到失败', SWITCHED)
    keepCheckIn()
    return answer
  } catch (error) {
    // Another device was quicker.
    if (codeOf(error) === CONFLICT) keepCheckIn()
    throw error
  }
}

const keepCheckIn = () => keepPointsCenter({ ...getPointsCenter(), has_punched_today: true })

/** Makes up a missed day, with a card or for points. */
export const retroactivePunch = (date: string, use_card = true) =>
  ask(
    'POST /api/points/retroactive-punch',
    { once: true, body: { date, use_card } },
    '补打卡失败',
    SWITCHED,
  ).catch(explainPurchase)

export const exchangePoints = (item_id: string) =>
  ask('POST /api/points/exchange', { once: true, body: { item_id } }, '兑换失败', SWITCHED).catch(
    explainPurchase,
  )

/** Without an answer nobody knows whether it was paid. Whoever presses again pays once. */
export function explainPurchase(error: unknown): never {
  if (codeOf(error) !== NO_ANSWER) throw error
  throw new Failure('没有收到服务器的答复，请联网后再点一次，不会重复扣除。')
}

export const claimAdReward = (ticket: string) =>
  ask('POST /api/points/ad-reward', { body: { ticket } }, '领取广告奖励失败', SWITCHED)

export const fetchPointsTransactions = async (page = 1, page_size = 20) =>
  (await ask('GET /api/points/transactions', { query: { page, page_size } }, '积分明细暂不可用')).data
