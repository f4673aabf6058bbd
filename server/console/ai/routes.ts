/*
 * Registers the three groups of AI routes on one app, each working on the same household.
 */
import type { Household } from '../../household'
import type { App } from '../../requests/serve'
import { costRoutes } from './cost-routes'
import { logRoutes } from './log-routes'
import { providerRoutes } from './provider-routes'

export function aiRoutes(app: App, household: Household) {
  providerRoutes(app, household)
  costRoutes(app, household)
  logRoutes(app, household)
}
