import type { Household } from '../household'
import { messageRoutes } from '../notices/operator-routes'
import { acceptForms } from '../requests/forms'
import type { App } from '../requests/serve'
import { skinReviewRoutes } from '../skins/review-routes'
import { auditRoutes } from './audit/routes'
import { cockpitRoutes } from './cockpit/routes'
import { entranceRoutes } from './entrance'
import { accountRoutes } from './people/account-routes'
import { peopleRoutes } from './people/routes'
import { requireOperator } from './require-operator'
import { createUnlocks } from './unlocks'
import { unlockRoutes } from './unlock-routes'

export function consoleRoutes(app: App, household: Household) {
  entranceRoutes(app, household)
  app.register(async (operators) => operatorRoutes(operators, household))
}

/**
 * All routes for operators, each written with `serve`:
 *
 *   serve(app, 'GET /api/admin/cockpit', { needs: 'operator', asks: CockpitQuestion }, ({ isUnlocked, query }) => …)
 *
 * `needs: 'unlocked'` refuses those who have not unlocked what is masked. Whatever an operator changes goes into the `log`
 * of the household.
 */
function operatorRoutes(app: App, household: Household) {
  const unlocks = createUnlocks()
  requireOperator(app, household.database, unlocks)
  acceptForms(app)
  unlockRoutes(app, household, unlocks)
  cockpitRoutes(app, household)
  skinReviewRoutes(app, household)
  auditRoutes(app, household)
  peopleRoutes(app, household)
  accountRoutes(app, household)
  messageRoutes(app, household)
}
