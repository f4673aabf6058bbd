/*
 * Fetches the weather of the stored place and lays it into the widget snapshot. The time of the
 * last success, kept in localStorage, decides whether a request is due. A failed request is logged
 * and answered with false instead of being thrown.
 */
import { remember } from '@/platform/remember'
import { scopedStorageKey } from '../copies/scoped-keys'
import { getAuthToken } from '../login/credentials'
import { ask } from '../requests/ask'
import { saveWidgetSnapshot } from '../widgets/widget-snapshot'
import { readWeatherPlace } from './weather-place'

const FRESH_MS = 15 * 60_000
const LAST_SYNC = 'cq_weather_last_sync'

/** Brings the weather of the chosen place to the widgets, at most every quarter of an hour. Tells whether some came. */
export async function refreshWeather(force = false): Promise<boolean> {
  const lastSync = scopedStorageKey(LAST_SYNC, false)
  // A missing entry counts as 0, so the first call finds nothing fresh. At exactly 15 minutes the
  // weather is old.
  const isFresh = Date.now() - Number(localStorage.getItem(lastSync)) < FRESH_MS
  // Force overrides the age, but not the need for a token.
  if ((isFresh && !force) || !getAuthToken()) return false

  const { city, district } = readWeatherPlace()
  const query = { city, district, force_refresh: force ? 'true' : undefined }
  try {
    const weather = await ask('GET /api/v1/weather/current', { query }, '获取天气失败', { patience: 10_000 })
    // Leaves before the time is noted, so the next call may ask again at once.
    if (!weather.success || !weather.weather_temp) return false
    saveWidgetSnapshot({
      weather_temp: weather.weather_temp,
      weather_air: weather.weather_air ?? '',
      weather_icon: weather.weather_icon || '⛅',
      weather_city: weather.city ?? city,
      weather_district: weather.district || district,
      weather_city_pref: city,
      weather_district_pref: district,
    })
    remember(lastSync, Date.now())
    return true
  } catch (error) {
    console.debug('Failed to sync live weather:', error)
    return false
  }
}
