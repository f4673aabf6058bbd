import { WeatherQuestion } from '@/protocol/weather'
import { serve, type App } from '../requests/serve'

/** This server knows no weather, and asks nobody outside about the places of its people. */
export function weatherRoutes(app: App) {
  serve(app, 'GET /api/v1/weather/current', { asks: WeatherQuestion }, () => ({ success: false }))
}
