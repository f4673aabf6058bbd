import type { AutomationStats } from '@/protocol/automation-stats'
import { needs, type App } from '../requests/routes'

/**
 * A record that booked itself looks like one that was confirmed by hand. Only the device knows, and keeps its own count
 * as long as it hears no other.
 */
export function automationRoutes(app: App) {
  app.get('/api/v1/automation/stats', needs('membership'), (): AutomationStats => ({}))
}
