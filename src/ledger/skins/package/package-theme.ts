import type { SkinTheme } from '../catalogue'
import { contrastOf, rgb, type Rgb } from '../contrast'
import { coloursIn } from './colours'
import type { SkinPackage, SkinThemeTokens } from './skin-package'

/** What the page wears of a package that has been validated. */
export function skinPackageTheme(skin: SkinPackage, id: string): SkinTheme {
  const { manifest, theme } = skin
  const picture = (name?: string) => pictureIn(skin, name)
  const hasPhoto = Boolean(theme.headerBgImage)
  const veil = hasPhoto ? veilStrength(theme) : 100
  const grounds = groundsUnder(theme.headerBg, veil)
  const inFigures = (accent: string) => (isReadable(accent, grounds, 3) ? accent : theme.headerText)
  return {
    ...theme,
    id,
    name: manifest.name,
    tag: manifest.tag || '社区作品',
    category: 'community',
    deco: '',
    isExclusive: false,
    chartSegBg: isReadable(theme.headerText, coloursIn(theme.chartSegBg).map(rgb), 4.5)
      ? theme.chartSegBg
      : quietGround(theme.headerText),
    headerBgImage: picture(theme.headerBgImage),
    headerVeil: hasPhoto ? veilOf(theme.headerBg, veil) : undefined,
    headerAccent: inFigures(theme.accent),
    headerAssetAccent: inFigures(theme.assetCardAccent),
    characterAvatar: picture(theme.characterAvatar),
    frames: theme.frames?.map(picture),
  }
}

/** By it the gallery shows a skin, and no colour lies over it. */
export const galleryPicture = (skin: SkinPackage) =>
  pictureIn(skin, skin.manifest.preview ?? skin.theme.headerBgImage)

const pictureIn = ({ assets }: SkinPackage, name?: string) =>
  name ? `data:${assets[name]!.mime};base64,${assets[name]!.data}` : ''

/** In percent: enough for the texts, whatever the photo shows. */
function veilStrength({ headerBg, headerText, headerSubText }: SkinThemeTokens): number {
  let strength = 62
  const areReadable = (grounds: Rgb[]) =>
    isReadable(headerText, grounds, 4.5) && isReadable(headerSubText, grounds, 3)
  while (strength < 100 && !areReadable(groundsUnder(headerBg, strength))) strength++
  return strength
}

/** The header's colours as they look over the brightest and the darkest place that a photo can have. */
const groundsUnder = (headerBg: string, strength: number): Rgb[] =>
  coloursIn(headerBg).flatMap((colour) =>
    [0, 255].map((photo) => rgb(colour).map((value) => photo + ((value - photo) * strength) / 100)),
  )

const isReadable = (text: string, grounds: Rgb[], ratio: number) =>
  grounds.every((ground) => contrastOf(rgb(text), ground) >= ratio)

/** Of a switch on the header whose own ground hides its text: as much lighter or darker as helps to read that. */
const quietGround = (text: string) =>
  contrastOf(rgb(text), [0, 0, 0]) > contrastOf(rgb(text), [255, 255, 255]) ? '#00000040' : '#ffffff40'

/** The header's own colours, through which its photo shines. */
function veilOf(headerBg: string, strength: number): string {
  const opacity = Math.ceil(strength * 2.55).toString(16)
  const colours = headerBg.replace(/#\w{6}/g, (colour) => colour + opacity)
  return colours.startsWith('#') ? `linear-gradient(${colours}, ${colours})` : colours
}
