import { contrastOf, rgb } from '../contrast'
import { insist } from './insist'
import { SKIN_SPEC, SKIN_TOKENS, type SkinToken } from './skin-spec'

/** Which text stands on which ground, and the least contrast between them. */
const SKIN_CONTRAST_PAIRS = [
  ['headerText', 'headerBg', 4.5],
  ['headerSubText', 'headerBg', 3],
  ['accentText', 'accent', 4.5],
  ['assetCardText', 'assetCardBg', 4.5],
  ['assetCardSubText', 'assetCardBg', 3],
  ['assetCardText', 'cardBg', 4.5],
  ['chartSegActiveText', 'chartSegActive', 4.5],
] as const

const COLOUR = /^#[0-9a-f]{6}$/i
const GRADIENT = /^linear-gradient\((\d{1,3})deg,([^]*)\)$/
// `\s` would let through spaces that CSS doesn't know: the browser would then drop the whole background.
const STOP = /^[ \t\r\n]*#[0-9a-f]{6}[ \t\r\n]+(\d{1,3})%[ \t\r\n]*$/i

/** Every colour that a theme may have, from what it gives or by default. */
export function readColours(theme: Record<string, unknown>): Record<SkinToken, string> {
  const entries = SKIN_TOKENS.map((token) => [token, readColour(token, theme[token])])
  const colours = Object.fromEntries(entries) as Record<SkinToken, string>
  for (const [text, ground, ratio] of SKIN_CONTRAST_PAIRS) {
    const isReadable = coloursIn(colours[ground]).every(
      (colour) => contrastOf(rgb(colours[text]), rgb(colour)) >= ratio,
    )
    insist(isReadable, `${text} 与背景对比度须至少为 ${ratio}:1`)
  }
  return colours
}

/** The one colour of a plain background, or those that a gradient runs through. */
export const coloursIn = (background: string): string[] => background.match(/#\w{6}/g) ?? []

function readColour(token: SkinToken, given: unknown): string {
  const { kind, default: usual } = SKIN_SPEC.tokens[token]
  const value = given ?? usual
  insist(typeof value === 'string' && value.length <= 256, `${token} 格式不正确`)
  if (kind === 'background') checkSkinBackground(value)
  else insist(COLOUR.test(value), `${token} 必须是 #RRGGBB`)
  return value.toLowerCase()
}

function checkSkinBackground(value: string) {
  if (COLOUR.test(value)) return
  const [, angle, inside = ''] = GRADIENT.exec(value) ?? []
  insist(Number(angle) <= 360, '背景只支持十六进制颜色或线性渐变')
  const stops = inside.split(',')
  insist(stops.length >= 2 && stops.length <= 4, '渐变需要 2 至 4 个色标')
  const places = stops.map((stop) => Number(STOP.exec(stop)?.[1]))
  const areRising = places.every((place, index) => place >= (places[index - 1] ?? 0) && place <= 100)
  insist(areRising, '渐变色标须从小到大')
}
