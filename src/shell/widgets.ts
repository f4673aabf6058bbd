import { watch } from 'vue'
import { createAlarm } from '@/link/sync/sync-timing'
import { refreshWeather } from '@/link/weather/weather'
import { feedWidgetSnapshot } from '@/link/widgets/widget-figures'
import type { Disposables } from '@/platform/disposables'
import { captureOwner } from '@/storage/identity'
import { live } from '@/storage/live'
import { getRepositoryRevision } from '@/storage/session'

/** The first moments belong to the page. */
const FIRST_AFTER = 3_000
/** A record and what follows from it are several changes in a row. */
const QUIET = 1_000
const WEATHER_EVERY = 30 * 60_000

/** Keeps the widgets on the phone's home screen true. They are seen when the page is not: it tells them when it goes. */
export function followWidgets({ add, on, interval }: Disposables) {
  const feed = createAlarm(feedWidgetSnapshot)
  const feedSoon = () => feed.set(QUIET)
  const ledger = live(() => ({ revision: getRepositoryRevision(), ...captureOwner() }))
  add(watch(ledger, feedSoon))
  on(window, 'projection:updated', feedSoon)
  add(feed.clear)
  feed.set(FIRST_AFTER)

  on(document, 'visibilitychange', () => {
    feedWidgetSnapshot()
    if (document.visibilityState !== 'hidden') askWeather()
  })
  on(window, 'auth:login-success', askWeather)
  interval(askWeather, WEATHER_EVERY)
  askWeather()
}

const askWeather = () => void refreshWeather()
