import { AccessTokensQuestion, AccessTokenState } from '@/protocol/console/access-tokens'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { banToken, deleteToken, listTokens, requireToken, restoreToken } from './audit-tokens'

const ROOT = '/api/admin/openapi/tokens'

export function tokenRoutes(app: App, { database, log }: Household) {
  serve(app, `GET ${ROOT}`, { needs: 'operator', asks: AccessTokensQuestion }, ({ query, isUnlocked }) =>
    listTokens(database, query, isUnlocked),
  )

  serve(app, `POST ${ROOT}/:token/status`, { needs: 'operator', takes: AccessTokenState }, (request) =>
    database.transaction(() => {
      const { params, body } = request
      const token = requireToken(database, params.token)
      if (body.status) restoreToken(database, token)
      else banToken(database, token)
      log(request, `${body.status ? '恢复' : '封禁'}了 ${token.username} 的访问令牌「${token.name}」`)
      return { status: 'ok' }
    }),
  )

  serve(app, `DELETE ${ROOT}/:token`, { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const token = requireToken(database, request.params.token)
      deleteToken(database, token)
      log(request, `删除了 ${token.username} 的访问令牌「${token.name}」`)
      return { status: 'ok' }
    }),
  )
}
