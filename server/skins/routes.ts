import { BuiltinSkin } from '@/protocol/skins'
import type { Database } from '../database/database'
import { chooseSkin } from '../preferences/preferences'
import { isLike } from '../requests/descriptions'
import { Refusal } from '../requests/refusal'
import { names, type App } from '../requests/routes'

const isBuiltin = isLike(BuiltinSkin)

export function skinRoutes(app: App, database: Database) {
  app.post('/api/skins/:id/apply', names('id'), ({ user, params }) => {
    if (!isBuiltin(params.id)) throw new Refusal(404, '没有找到这款装扮')
    chooseSkin(database, user.id, params.id)
    return { status: 'ok' }
  })
}
