/*
 * Serves the cockpit to operators, the report from readCockpit joined with what describeServer
 * tells.
 */
import { CockpitQuestion } from '@/protocol/console/cockpit'
import type { Household } from '../../household'
import { inTurns } from '../../requests/in-turns'
import { serve, type App } from '../../requests/serve'
import { describeServer } from './describe-server'
import { readCockpit } from './report'

export function cockpitRoutes(app: App, household: Household) {
  const { database } = household
  serve(
    app,
    'GET /api/admin/cockpit',
    { needs: 'operator', asks: CockpitQuestion },
    async ({ query, isUnlocked }) => {
      const report = await inTurns(readCockpit(database, query, isUnlocked))
      // The server's part comes in after guardFigures has done its work, and wins where a key
      // occurs in both.
      return { data: { ...report, metrics: { ...report.metrics, ...describeServer(app, household) } } }
    },
  )
}
