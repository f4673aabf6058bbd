import type { Household } from '../household'
import { hasSecondFactor } from '../people/second-factors'
import { serve, type App } from '../requests/serve'

export function secondFactorRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/admin/2fa/status', { needs: 'operator' }, ({ user }) => ({
    data: { enabled: hasSecondFactor(database, user.id) },
  }))
}
