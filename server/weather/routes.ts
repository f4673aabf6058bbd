import { WeatherQuestion, type CurrentWeather } from '@/protocol/weather'
import { asks, type App } from '../requests/routes'

/** This server knows no weather, and asks nobody outside about the places of its people. */
export function weatherRoutes(app: App) {
  app.get('/api/v1/weather/current', asks(WeatherQuestion), (): CurrentWeather => ({ success: false }))
}
