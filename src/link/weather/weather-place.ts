/*
 * Reads and saves the place for which the weather is asked. Names are stored as given; defaults
 * and endings are added only on reading.
 */
import { keepOwn, readOwn } from '../people/own-values'
import { WEATHER_PLACES } from './weather-places'

/** Where somebody lives, as far as the weather is concerned. */
export interface WeatherPlace {
  city: string
  district: string
}

export const DEFAULT_PLACE: WeatherPlace = { city: '成都市', district: '龙泉驿区' }

const KNOWN = WEATHER_PLACES.flatMap(({ name, districts }) => [name, ...districts])

/**
 * An empty city or district falls back by itself. Stored 龙泉驿 becomes 龙泉驿区, while 金堂县 has its
 * ending already.
 */
export const readWeatherPlace = (): WeatherPlace => ({
  city: complete(readOwn('cq_weather_city') || DEFAULT_PLACE.city, '市'),
  district: complete(readOwn('cq_weather_district') || DEFAULT_PLACE.district, '区'),
})

export const saveWeatherPlace = ({ city, district }: WeatherPlace) =>
  keepOwn({ cq_weather_city: city, cq_weather_district: district })

/** Former versions stored bare names. */
const complete = (name: string, ending: string) =>
  KNOWN.includes(name) || /[市区县]$/.test(name) ? name : name + ending
