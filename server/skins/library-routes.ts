import { HoldersQuestion, SkinGrant, SkinSwitch } from '@/protocol/console/skins'
import type { Household } from '../household'
import { guardPhone } from '../requests/masks'
import { serve, type App } from '../requests/serve'
import { findInLibrary, grantSkin, listHolders, listLibrary, revokeSkin, switchSkin } from './library'

export function skinLibraryRoutes(app: App, { database, log }: Household) {
  serve(app, 'GET /api/admin/skins', { needs: 'operator' }, () => ({ data: listLibrary(database) }))

  serve(app, 'PATCH /api/admin/skins/:id/status', { needs: 'operator', takes: SkinSwitch }, (request) =>
    database.transaction(() => {
      const isOn = request.body.is_enabled === 1
      const skin = findInLibrary(database, request.params.id)
      switchSkin(database, skin, isOn)
      log(request, `${isOn ? '上架' : '下架'}了装扮「${skin.name}」`)
      return { status: 'ok' }
    }),
  )

  serve(
    app,
    'GET /api/admin/skins/:id/stats',
    { needs: 'operator', asks: HoldersQuestion },
    ({ params, query, isUnlocked }) =>
      listHolders(database, findInLibrary(database, params.id), query, isUnlocked),
  )

  serve(app, 'POST /api/admin/skins/:id/grant', { needs: 'operator', takes: SkinGrant }, (request) =>
    database.transaction(() => {
      const skin = findInLibrary(database, request.params.id)
      const { phone } = grantSkin(database, skin, request.body)
      log(request, `把装扮「${skin.name}」授权给了 ${phone}`)
      return { message: `已向 ${guardPhone(phone, request.isUnlocked)} 开放「${skin.name}」` }
    }),
  )

  serve(app, 'POST /api/admin/skins/ownership/:id/revoke', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const { name, phone } = revokeSkin(database, request.params.id)
      log(request, `收回了 ${phone} 的装扮「${name}」`)
      return { status: 'ok' }
    }),
  )
}
