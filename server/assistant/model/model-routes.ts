/*
 * Keeps a list of routes for each capability, where a route names a provider, a model and the
 * limits for asking it, and turns the first usable one into a Model. Listing and choosing share
 * one order, so the top route of a capability is chosen unless its provider is off. Provider ids
 * are checked through requireProvider before a route is written.
 */
import type { Capability } from '@/ledger/assistant/capabilities'
import type { AIRouteConfig, AIRoutes } from '@/protocol/console/ai'
import type { Database } from '../../database/database'
import type { Model } from './model'
import { modelOf, requireProvider } from './providers'

/**
 * Both tables joined in findRouted have a position, so this one must name its table.
 */
const IN_ORDER = 'ORDER BY capability, priority, ai_routes.position'

export const listRoutes = (database: Database) =>
  database.all<AIRouteConfig>(
    `SELECT capability, provider_id, model, priority, timeout_ms, max_attempts FROM ai_routes ${IN_ORDER}`,
  )

/** These take the place of those before. */
export function keepRoutes(database: Database, capability: string, { routes }: AIRoutes) {
  database.run('DELETE FROM ai_routes WHERE capability = ?', capability)
  for (const { provider_id, model, priority, timeout_ms, max_attempts } of routes) {
    database.run(
      `INSERT INTO ai_routes (capability, provider_id, model, priority, timeout_ms, max_attempts)
       VALUES (?, ?, ?, ?, ?, ?)`,
      capability,
      requireProvider(database, provider_id).id,
      model.trim(),
      priority,
      timeout_ms,
      max_attempts,
    )
  }
}

/** The model to which the first route leads whose provider is on. */
export function findRouted(database: Database, capability: Capability): Model | undefined {
  const route = database.get<AIRouteConfig>(
    `SELECT ai_routes.* FROM ai_routes JOIN ai_providers ON ai_providers.id = provider_id
     WHERE capability = ? AND enabled ${IN_ORDER} LIMIT 1`,
    capability,
  )
  if (!route) return undefined
  const model = modelOf(database, route.provider_id, route.model)
  // Assigned onto the model itself, since spreading it into a new object would run the key getter
  // and unseal the key at once.
  return Object.assign(model, { timeoutMs: route.timeout_ms, attempts: route.max_attempts })
}
