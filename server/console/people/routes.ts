import { PeopleQuestion, PersonQuestion } from '@/protocol/console/people'
import type { Household } from '../../household'
import { inTurns } from '../../requests/in-turns'
import { serve, type App } from '../../requests/serve'
import { findPeople } from './find-people'
import { readDashboard } from './read-dashboard'

export function peopleRoutes(app: App, { database }: Household) {
  serve(
    app,
    'GET /api/admin/users/search',
    { needs: 'operator', asks: PeopleQuestion },
    async ({ query, isUnlocked }) => ({ data: await inTurns(findPeople(database, query, isUnlocked)) }),
  )

  serve(
    app,
    'GET /api/admin/users/:user/dashboard',
    { needs: 'operator', asks: PersonQuestion },
    async ({ params, query, isUnlocked }) => ({
      data: await readDashboard(database, params.user, query, isUnlocked),
    }),
  )
}
