import { existsSync, readFileSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { builtinSkins } from '@/ledger/skins/catalogue'
import { contrastOf, rgb, type Rgb } from '@/ledger/skins/contrast'
import {
  applySkinToDocument,
  clearCustomSkins,
  customSkinVersion,
  registerCustomSkin,
  resolveSkin,
} from './skins'

afterEach(clearCustomSkins)

test.each([
  ['purple', 'space'],
  ['dog', 'cat_cafe'],
  ['cherry', 'cherry'],
  ['unheard_of', 'amber_gold'],
  ['constructor', 'amber_gold'],
  [`usr_${'0'.repeat(32)}`, 'amber_gold'],
])('the id %s stands for %s', (id, skin) => {
  expect(resolveSkin(id).id).toBe(skin)
})

test('a user-made skin is known until the registry is emptied', () => {
  const id = `local_${'0a'.repeat(12)}`
  const version = customSkinVersion.value
  registerCustomSkin({ ...resolveSkin('cherry'), id })
  expect(resolveSkin(id).id).toBe(id)
  expect(customSkinVersion.value).toBeGreaterThan(version)
  clearCustomSkins()
  expect(resolveSkin(id).id).toBe('amber_gold')
})

test.each([`local_${'a'.repeat(23)}`, `local_${'A'.repeat(24)}`, `usr_${'a'.repeat(33)}`, 'cherry'])(
  'a user-made skin cannot be called %s',
  (id) => {
    expect(() => registerCustomSkin({ ...resolveSkin('cherry'), id })).toThrow('自制皮肤标识无效')
  },
)

const variable = (name: string) => document.documentElement.style.getPropertyValue(name)

test('the page takes over the colours of a skin, and nothing of the former one', () => {
  applySkinToDocument(resolveSkin('omni_boy'))
  expect(variable('--cq-character-avatar')).toBe("url('/assets/skins/omni_boy.png')")

  const { assetCardText: _, ...amber } = resolveSkin('amber_gold')
  applySkinToDocument(amber)
  expect(document.documentElement.dataset.skin).toBe('amber_gold')
  expect(variable('--cq-header-bg-image')).toBe('none')
  expect(variable('--cq-character-avatar')).toBe('none')
  expect(variable('--cq-card-bg')).toBe(amber.assetCardBg)
  expect(variable('--cq-asset-card-text')).toBe('#FFFFFF')
})

test.each(builtinSkins.map((skin) => [skin.id, skin] as const))('text can be read in %s', (_id, skin) => {
  // The companion stands at the right end of its header, where no text does.
  const header = shadesOf(skin.headerBg, skin.isExclusive ? 0.7 : 1)
  const card = shadesOf(skin.assetCardBg)
  applySkinToDocument(skin)
  const white = Number(/(\d+)%/.exec(variable('--cq-chip-bg'))![1]) / 100
  const chip = header.map((shade) => shade.map((value) => value + (255 - value) * white))
  const pairs: [text: string, grounds: Rgb[]][] = [
    [skin.headerText, header],
    [skin.headerText, chip],
    [skin.isDark ? skin.accent : skin.headerText, header],
    [skin.accentText, [rgb(skin.accent)]],
    [skin.chartSegActiveText, [rgb(skin.chartSegActive)]],
    [skin.assetCardText!, card],
  ]
  for (const [text, grounds] of pairs) {
    const contrast = Math.min(...grounds.map((ground) => contrastOf(rgb(text), ground)))
    expect(contrast, text).toBeGreaterThanOrEqual(4.5)
  }
})

test('every picture of a skin exists, and no wallpaper is too bright for the text on it', () => {
  for (const { headerBgImage, headerText, characterAvatar, frames = [] } of builtinSkins) {
    for (const picture of [characterAvatar, ...frames]) {
      if (picture) expect(existsSync(`public${picture}`), picture).toBe(true)
    }
    if (!headerBgImage) continue
    for (const [colour] of readFileSync(`public${headerBgImage}`, 'utf8').matchAll(/#[0-9A-F]{6}/g)) {
      expect(contrastOf(rgb(headerText), rgb(colour)), `${colour} in ${headerBgImage}`).toBeGreaterThan(4.5)
    }
  }
})

test('every tone can be read on its soft ground, on cards and on the page', () => {
  const theme = readFileSync('src/ui/theme.css', 'utf8')
  const colour = (name: string) => rgb(new RegExp(`--color-${name}: (.+);`).exec(theme)![1]!)
  const tones = [...theme.matchAll(/--color-(.+)-soft:/g)].map(([, tone]) => tone!)
  expect(tones).toContain('amber')
  for (const tone of tones) {
    for (const ground of [`${tone}-soft`, 'card', 'ground']) {
      const contrast = contrastOf(colour(tone), colour(ground))
      expect(contrast, `${tone} on ${ground}`).toBeGreaterThanOrEqual(4.5)
    }
  }
})

/** The colours that a gradient runs through, up to a part of its way. */
function shadesOf(gradient: string, reach = 1): Rgb[] {
  const stops = [...gradient.matchAll(/(#\w{6}) (\d+)%/g)].map(([, colour, at]) => ({
    colour: rgb(colour!),
    at: Number(at) / 100,
  }))
  return Array.from({ length: 51 }, (_, step) => {
    const at = (step / 50) * reach
    const next = Math.max(
      1,
      stops.findIndex((stop) => stop.at >= at),
    )
    const [before, after] = [stops[next - 1]!, stops[next]!]
    const share = (at - before.at) / (after.at - before.at)
    return before.colour.map((value, index) => value + (after.colour[index]! - value) * share)
  })
}
