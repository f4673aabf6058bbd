/*
 * Registers the routes that list, add, change, remove and test model providers, and those that set
 * which models serve a capability. Lists and the connection test need an operator; whatever
 * changes a provider, its key or a route needs an unlocked one. Changes to an existing provider
 * and to routes share a transaction with their log line, so that neither is kept without the
 * other.
 */
import { ROUTED_CAPABILITIES } from '@/ledger/assistant/capabilities'
import { AIProviderPatch, AIProviderTest, AIRoutes, NewAIKey, NewAIProvider } from '@/protocol/console/ai'
import { keepRoutes, listRoutes } from '../../assistant/model/model-routes'
import {
  addProvider,
  changeProvider,
  listProviders,
  removeProvider,
  requireProvider,
  rotateKey,
} from '../../assistant/model/providers'
import type { Household } from '../../household'
import { Refusal } from '../../requests/refusal'
import { serve, type App } from '../../requests/serve'
import { testProvider } from './test-provider'

/** Which models there are, and what each is asked for. Questions carry figures: whoever changes this has unlocked them. */
export function providerRoutes(app: App, household: Household) {
  const { database, log } = household

  serve(app, 'GET /api/v1/admin/ai/providers', { needs: 'operator' }, () => listProviders(database))

  serve(
    app,
    'POST /api/v1/admin/ai/providers',
    { needs: 'unlocked', once: true, takes: NewAIProvider },
    (request) => {
      const provider = addProvider(database, request.body)
      // The line names the provider and its address; the key stays out of the log.
      log(request, `新建了 AI Provider ${provider.name}（${provider.base_url}）`)
      return provider
    },
  )

  serve(
    app,
    'PATCH /api/v1/admin/ai/providers/:provider',
    { needs: 'unlocked', takes: AIProviderPatch },
    (request) =>
      database.transaction(() => {
        // Name, address and state are read from what comes back, not from the body, so the log
        // line is whole even when a patch names a single field.
        const provider = changeProvider(database, request.params.provider, request.body)
        const state = provider.enabled ? '启用' : '停用'
        log(request, `修改了 AI Provider ${provider.name}（${provider.base_url}，${state}）`)
        return provider
      }),
  )

  serve(app, 'DELETE /api/v1/admin/ai/providers/:provider', { needs: 'unlocked' }, (request) =>
    database.transaction(() => {
      // This has to come before the removal: the log line needs the name, which cannot be looked
      // up afterwards.
      const { id, name } = requireProvider(database, request.params.provider)
      removeProvider(database, id)
      log(request, `删除了 AI Provider ${name}`)
      return { status: 'ok' }
    }),
  )

  serve(
    app,
    'POST /api/v1/admin/ai/providers/:provider/rotate-secret',
    { needs: 'unlocked', takes: NewAIKey },
    (request) =>
      database.transaction(() => {
        const provider = rotateKey(database, request.params.provider, request.body.api_key)
        log(request, `更换了 AI Provider ${provider.name} 的密钥`)
        return provider
      }),
  )

  // No transaction is opened here, because testProvider waits for an answer over the network.
  serve(
    app,
    'POST /api/v1/admin/ai/providers/:provider/test',
    { needs: 'operator', takes: AIProviderTest },
    ({ params }) => testProvider(household, params.provider),
  )

  serve(app, 'GET /api/v1/admin/ai/routes', { needs: 'operator' }, () => ({ items: listRoutes(database) }))

  serve(app, 'PUT /api/v1/admin/ai/routes/:capability', { needs: 'unlocked', takes: AIRoutes }, (request) =>
    database.transaction(() => {
      // The path holds free text. Looking it up among the known capabilities gives keepRoutes a
      // value of the right type, and an unknown name ends in a 404 before anything is written.
      const capability = ROUTED_CAPABILITIES.find((known) => known === request.params.capability)
      if (!capability) throw new Refusal(404, '没有这项 AI 能力')
      keepRoutes(database, capability, request.body)
      // Two models are logged as “a、b”; an empty list gives an empty text, which the log line
      // shows as 默认.
      const models = request.body.routes.map(({ model }) => model).join('、')
      log(request, `把 ${capability} 的 AI 模型路由改为 ${models || '默认'}`)
      return { status: 'ok' }
    }),
  )
}
