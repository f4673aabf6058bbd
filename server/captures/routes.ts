import { serve, type App } from '../requests/serve'

/**
 * A record that booked itself looks like one that was confirmed by hand. Only the device knows, and keeps its own count
 * as long as it hears no other.
 */
export function captureRoutes(app: App) {
  serve(app, 'GET /api/v1/automation/stats', { needs: 'membership' }, () => ({}))
}
