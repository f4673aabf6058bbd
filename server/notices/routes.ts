import { NoticesQuestion } from '@/protocol/notices'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { claimNotice, listNotices } from './notices'

export function noticeRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/notifications/active', { asks: NoticesQuestion }, ({ user, query }) =>
    listNotices(database, user, query.limit ?? 10),
  )

  serve(app, 'POST /api/notifications/:id/claim', { once: true }, ({ user, params }) => {
    const { points, ai_points } = claimNotice(database, user, params.id)
    const gifts = [points && `${points} 积分`, ai_points && `${ai_points} 算力`].filter(Boolean)
    return { message: `已领取 ${gifts.join('、')}` }
  })
}
