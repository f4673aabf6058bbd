import { BuiltinSkin } from '@/protocol/skins'
import type { Household } from '../household'
import { chooseSkin } from '../preferences/preferences'
import { isLike } from '../requests/descriptions'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'

const isBuiltin = isLike(BuiltinSkin)

export function skinRoutes(app: App, { database }: Household) {
  serve(app, 'POST /api/skins/:id/apply', {}, ({ user, params }) => {
    if (!isBuiltin(params.id)) throw new Refusal(404, '没有找到这款装扮')
    chooseSkin(database, user.id, params.id)
    return { status: 'ok' }
  })
}
