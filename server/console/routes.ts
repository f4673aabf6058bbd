import type { Household } from '../household'
import { messageRoutes } from '../notices/operator-routes'
import { quoteRoutes } from '../quotes/operator-routes'
import { tokenRoutes } from '../programs/operator-routes'
import { archiveRoutes } from '../releases/operator-routes'
import { acceptForms } from '../requests/forms'
import { limitMemory } from '../requests/memory'
import type { App } from '../requests/serve'
import { bookOperatorRoutes } from '../books/operator-routes'
import { skinLibraryRoutes } from '../skins/library-routes'
import { smsRoutes } from '../sms/operator-routes'
import { skinReviewRoutes } from '../skins/review-routes'
import { aiRoutes } from './ai/routes'
import { auditRoutes } from './audit/routes'
import { cockpitRoutes } from './cockpit/routes'
import { entranceRoutes } from './entrance'
import { accountRoutes } from './people/account-routes'
import { growthRoutes } from './growth/routes'
import { peopleRoutes } from './people/routes'
import { requireOperator } from './require-operator'
import { secondFactorRoutes } from './second-factor-routes'
import { createUnlocks } from './unlocks'
import { unlockRoutes } from './unlock-routes'
import { webEntryRoutes } from './web-entry-routes'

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
  limitMemory(app)
  acceptForms(app)
  unlockRoutes(app, household, unlocks)
  secondFactorRoutes(app, household)
  webEntryRoutes(app, household)
  cockpitRoutes(app, household)
  skinReviewRoutes(app, household)
  skinLibraryRoutes(app, household)
  auditRoutes(app, household)
  peopleRoutes(app, household)
  accountRoutes(app, household)
  bookOperatorRoutes(app, household)
  growthRoutes(app, household)
  aiRoutes(app, household)
  messageRoutes(app, household)
  quoteRoutes(app, household)
  smsRoutes(app, household)
  tokenRoutes(app, household)
  archiveRoutes(app, household)
}
