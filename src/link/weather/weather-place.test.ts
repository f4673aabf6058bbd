/*
 * Stores a city and a district and checks how reading them back fills gaps and completes bare
 * names.
 */
import { beforeEach, expect, test } from 'vitest'
import { keepOwn } from '../people/own-values'
import { emptyDevice, signInHere } from '../test-household'
import { readWeatherPlace } from './weather-place'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

// 高新区(虎丘) does not end in 市, 区 or 县, so it stays whole only as a known name.
test.each([
  ['', '', '成都市 龙泉驿区'],
  ['成都', '龙泉驿', '成都市 龙泉驿区'],
  ['成都市', '都江堰市', '成都市 都江堰市'],
  ['成都市', '金堂县', '成都市 金堂县'],
  ['苏州市', '高新区(虎丘)', '苏州市 高新区(虎丘)'],
  ['大理', '洱源县', '大理市 洱源县'],
])('%j and %j is %s', (city, district, place) => {
  keepOwn({ cq_weather_city: city, cq_weather_district: district })
  expect(Object.values(readWeatherPlace()).join(' ')).toBe(place)
})
