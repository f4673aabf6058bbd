import { Type, type Static } from 'typebox'

export type WeatherQuestion = Static<typeof WeatherQuestion>
export const WeatherQuestion = Type.Object({
  city: Type.Optional(Type.String()),
  district: Type.Optional(Type.String()),
  force_refresh: Type.Optional(Type.String()),
})

/** The texts are shown as they are. */
export interface CurrentWeather {
  success: boolean
  weather_temp?: string
  weather_air?: string
  weather_icon?: string
  city?: string
  district?: string
}
