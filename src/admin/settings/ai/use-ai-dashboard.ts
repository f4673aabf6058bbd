import { ref } from 'vue'
import { useCallLog } from './calls/use-call-log'
import { useUsage } from './calls/use-usage'
import { usePricing } from './costs/use-pricing'
import { usePrompts } from './costs/use-prompts'
import { useRate } from './costs/use-rate'
import { useProviders } from './providers/use-providers'
import { useRoutes } from './routes/use-routes'
import { useAiStats } from './use-ai-stats'

/** All that stands on the page of the models. */
export function useAiDashboard() {
  const aiLoading = ref(false)
  const stats = useAiStats()
  const [rate, pricing, prompts] = [useRate(), usePricing(), usePrompts()]
  const [routes, usage, log] = [useRoutes(), useUsage(), useCallLog()]
  const providers = useProviders(() => void Promise.all([stats.again(), ...loadLists()]))

  const loadLists = () => [providers, routes, usage, log].map(({ again }) => again())
  const loadAiStats = () => Promise.all([rate, pricing, prompts].map(({ load }) => load()))

  /** Whoever asks for it gets the forms as the server holds them, too. */
  async function loadAIDashboard() {
    aiLoading.value = true
    await Promise.all([loadAiStats(), ...loadLists()])
    aiLoading.value = false
  }

  // The sidebar may have asked long ago.
  void rate.load()

  return { providers, routes, usage, log, rate, pricing, prompts, aiLoading, loadAiStats, loadAIDashboard }
}
