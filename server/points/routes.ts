import { formatChinaMinute, formatLocalDate, validateDate } from '@/ledger/calendar'
import { MAKEUP_POINTS, WEEK_REWARDS } from '@/ledger/check-ins'
import { monthOf } from '@/ledger/dates'
import {
  AdReward,
  PointsExchange,
  PointsPageQuestion,
  PunchCalendarQuestion,
  RetroactivePunch,
} from '@/protocol/points'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { addCheckIn, checkInDays, checkInsOf } from '../people/check-ins'
import { bookPoints, pointsOf } from '../people/points'
import { hasRecordedToday } from '../people/record-gifts'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { offersOf } from './shelf'

export function pointsRoutes(app: App, household: Household) {
  const { database } = household

  serve(app, 'GET /api/points/center', {}, ({ user }) => {
    const { has_punched_today, continuous_punch_days } = checkInsOf(database, user.id)
    const completed = hasRecordedToday(database, user.id)
    return {
      data: {
        points: pointsOf(database, user.id, 'points'),
        has_punched_today,
        continuous_punch_days,
        makeup_card_count: pointsOf(database, user.id, 'makeup_cards'),
        exchange_catalog: offersOf(household).map(({ item }) => item),
        tasks: [{ id: 'task_record_bill', completed, completed_count: Number(completed) }],
      },
    }
  })

  serve(app, 'POST /api/points/sign-in', {}, ({ user }) =>
    database.transaction(() => {
      if (checkInsOf(database, user.id).has_punched_today) throw new Refusal(409, '今天已打卡，明天再来吧')
      addCheckIn(database, user.id, formatLocalDate())
      const streak = checkInsOf(database, user.id).continuous_punch_days
      const { points } = WEEK_REWARDS[streak - 1] ?? WEEK_REWARDS.at(-1)!
      bookPoints(database, user.id, { points, reason: '每日签到打卡' })
      return { message: `打卡成功，获得 ${points} 积分！已连续打卡 ${streak} 天` }
    }),
  )

  serve(app, 'GET /api/points/calendar', { asks: PunchCalendarQuestion }, ({ user, query: { month } }) => {
    const punched_dates = checkInDays(database, user.id).filter((day) => monthOf(day) === month)
    return {
      data: {
        punched_dates,
        total_punched_in_month: punched_dates.length,
        continuous_punch_days: checkInsOf(database, user.id).continuous_punch_days,
        makeup_card_count: pointsOf(database, user.id, 'makeup_cards'),
      },
    }
  })

  serve(
    app,
    'POST /api/points/retroactive-punch',
    { once: true, takes: RetroactivePunch },
    ({ user, body }) => {
      const day = validateDate(body.date)
      if (day >= formatLocalDate()) throw new Refusal(409, '只能补签过去的日子')
      if (checkInDays(database, user.id).includes(day)) throw new Refusal(409, '这一天已经打过卡，不用补签')
      const price = body.use_card ? { makeup_cards: -1 } : { points: -MAKEUP_POINTS }
      pay(database, user.id, { ...price, reason: `补签 ${day}` })
      addCheckIn(database, user.id, day)
      const streak = checkInsOf(database, user.id).continuous_punch_days
      return { message: streak ? `补签成功！已连续打卡 ${streak} 天` : '补签成功！' }
    },
  )

  serve(app, 'POST /api/points/exchange', { once: true, takes: PointsExchange }, ({ user, body }) => {
    const offer = offersOf(household).find(({ item }) => item.id === body.item_id)
    if (!offer) throw new Refusal(404, '货架上已经没有这件商品')
    const { item, gives, reason } = offer
    pay(database, user.id, { ...gives, points: -item.points_cost, reason })
    // Whoever hears it again, because the first answer was lost, sees that nothing more was paid.
    const left = pointsOf(database, user.id, 'points')
    return { message: `兑换成功！【${item.name}】已到账，还剩 ${left} 积分` }
  })

  serve(app, 'GET /api/points/transactions', { asks: PointsPageQuestion }, ({ user, query }) => {
    const { page = 1, page_size = 20 } = query
    const ofUser = `FROM point_entries WHERE user_id = ? AND kind = 'points'`
    const entries = database.all<{ id: number; reason: string; amount: number; created_at: string }>(
      `SELECT id, reason, amount, created_at ${ofUser} ORDER BY id DESC LIMIT ? OFFSET ?`,
      user.id,
      page_size,
      (page - 1) * page_size,
    )
    const items = entries.map(({ id, reason, amount, created_at }) => ({
      id,
      description: reason,
      created_at: formatChinaMinute(created_at),
      change_amount: amount,
    }))
    const { total } = database.get<{ total: number }>(`SELECT count(*) AS total ${ofUser}`, user.id)!
    return { data: { total, items } }
  })

  // Nobody supplies advertisements, and nobody gives out tickets for them.
  serve(app, 'POST /api/points/ad-reward', { takes: AdReward }, () => {
    throw new Refusal(409, '激励广告尚未开通，请使用签到等已开放方式获取积分。')
  })
}

/** Books a purchase, unless somebody has too little for it. Call it within the transaction of what is bought. */
function pay(database: Database, userId: string, price: Parameters<typeof bookPoints>[2]) {
  bookPoints(database, userId, price)
  if (pointsOf(database, userId, 'points') < 0) throw new Refusal(409, '积分不足')
  if (pointsOf(database, userId, 'makeup_cards') < 0) throw new Refusal(409, '没有补打卡道具卡了')
}
