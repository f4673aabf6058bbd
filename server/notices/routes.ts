import { NoticesQuestion, type NoticeClaimed } from '@/protocol/notices'
import type { Database } from '../database/database'
import { asks, names, type App } from '../requests/routes'
import { claimNotice, listNotices } from './notices'

export function noticeRoutes(app: App, database: Database) {
  app.get('/api/notifications/active', asks(NoticesQuestion), ({ user, query }) =>
    listNotices(database, user, query.limit ?? 10),
  )

  app.post('/api/notifications/:id/claim', names('id'), ({ user, params }): NoticeClaimed => {
    const { points, ai_points } = claimNotice(database, user, params.id)
    const gifts = [points && `${points} 积分`, ai_points && `${ai_points} 算力`].filter(Boolean)
    return { message: `已领取 ${gifts.join('、')}` }
  })
}
