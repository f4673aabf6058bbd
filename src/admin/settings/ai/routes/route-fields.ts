/*
 * Supplies the form for routing a capability to a provider and model: suggested models, a proposed
 * one, and limits. `routeForm` collects what is known and passes it through `readRoute`, which
 * fills in the usual numbers, so the defaults stand in one place and hold for new, emptied and
 * displayed routes alike.
 */
import type { AIProviderConfig, AIRouteConfig } from '@/protocol/console/ai'

type RouteForm = Omit<AIRouteConfig, 'capability'>

export function recommendedModelsForCapability(key: string): string[] {
  if (key === 'speech_to_text') return ['whisper-1', 'paraformer-realtime-v1', 'sensevoice-v1']
  return key.includes('vision')
    ? ['deepseek-v4-flash-vision-exp', 'gpt-5.6-sol', 'gpt-4o-mini', 'gpt-4o', 'qwen-vl-max']
    : ['gpt-5.6-sol', 'deepseek-chat', 'gpt-4o-mini', 'qwen-plus']
}

/** The provider's own model. Speech needs another kind than all others. */
export function proposeModel(key: string, provider?: AIProviderConfig): string {
  // Checked before the provider's own model, which would otherwise win and may not be able to
  // hear.
  if (key === 'speech_to_text') return 'whisper-1'
  if (provider?.model) return provider.model
  return key.includes('vision') ? 'deepseek-v4-flash-vision-exp' : 'deepseek-chat'
}

/** What was emptied counts as usual. */
export const readRoute = (form: RouteForm): RouteForm => ({
  provider_id: form.provider_id,
  model: form.model.trim(),
  priority: Number(form.priority) || 100,
  timeout_ms: Number(form.timeout_ms) || 45_000,
  max_attempts: Number(form.max_attempts) || 2,
})

/**
 * The zeros stand for not set: `readRoute` turns them into priority 100, 45000 ms and 2 attempts.
 * An emptied field or text that is no number ends the same way.
 */
export const routeForm = (key: string, route?: AIRouteConfig, firstProvider?: AIProviderConfig): RouteForm =>
  readRoute({
    provider_id: route?.provider_id ?? firstProvider?.id ?? '',
    model: route?.model ?? proposeModel(key, firstProvider),
    priority: route?.priority ?? 0,
    timeout_ms: route?.timeout_ms ?? 0,
    max_attempts: route?.max_attempts ?? 0,
  })

/**
 * The key does not matter here, as only the limits are read. Without a route this gives '45s /
 * 2次'.
 */
export function limitsOf(route?: AIRouteConfig): string {
  const { timeout_ms, max_attempts } = routeForm('', route)
  return `${timeout_ms / 1000}s / ${max_attempts}次`
}
