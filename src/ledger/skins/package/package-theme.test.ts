/*
 * Checks what a page wears of a package once it has been accepted. The helpers send each case
 * through `validateSkinPackage` first, so `skinPackageTheme` sees a full set of colours in lower
 * case, and a case needs to name only what it changes. The expected percents and colours follow
 * from the contrast of the texts on the header.
 */
import { expect, test } from 'vitest'
import { contrastOf, rgb } from '../contrast'
import { skinPackageTheme } from './package-theme'
import { asset, picture, testPackage } from './test-packages'
import { validateSkinPackage } from './validate'

const ID = `local_${'0a'.repeat(12)}`

const worn = async (theme: object, assets?: object) =>
  skinPackageTheme(await validateSkinPackage(testPackage({ theme: { ...theme }, assets })), ID)
/**
 * The photo is named last, so the case can't replace it, and `picture()` supplies the asset behind
 * that name.
 */
const wornWithPhoto = (theme: object) => worn({ ...theme, headerBgImage: 'images/a.png' }, picture())

test('pictures become addresses that hold them, and no companion comes along', async () => {
  const skin = await wornWithPhoto({ characterAvatar: 'images/a.png', frames: ['images/a.png'] })
  const address = `data:image/png;base64,${asset().data}`
  expect(skin).toMatchObject({ id: ID, tag: '社区作品', category: 'community', isExclusive: false })
  expect([skin.headerBgImage, skin.characterAvatar, skin.frames]).toEqual([address, address, [address]])
  expect(await worn({})).toMatchObject({ headerBgImage: '', characterAvatar: '' })
})

test.each([
  ['white on blue', { headerBg: 'linear-gradient(135deg, #16324f 0%, #234d65 100%)' }, 75],
  ['white on black', { headerBg: '#000000' }, 62],
  [
    'black on white',
    { headerBg: '#ffffff', headerText: '#000000', headerSubText: '#333333', accentText: '#000000' },
    62,
  ],
  ['white on a ground that is hardly dark enough', { headerBg: '#767676', headerSubText: '#ffffff' }, 100],
])('a photo lies under as much colour as %s needs', async (_, theme, percent) => {
  const { headerVeil } = await wornWithPhoto(theme)
  const [, opacity] = /#\w{6}(\w\w)/.exec(headerVeil!)!
  // The veil is written as a byte that is rounded up: 75 percent is 191.25, becomes 192 or `c0`,
  // and reads back as 75.3. Precision 0 allows a difference below a half.
  expect(Number.parseInt(opacity!, 16) / 2.55).toBeCloseTo(percent, 0)
})

test.each([
  ['by default', {}, '#294867'],
  [
    'under dark texts that it would hide',
    { headerBg: '#fff3c4', headerText: '#3b2f00', headerSubText: '#5c4b10' },
    '#ffffff40',
  ],
  ['under white texts that it would hide', { chartSegBg: '#ffffff' }, '#00000040'],
])('the ground of switches on the header %s', async (_, theme, ground) => {
  expect((await worn(theme)).chartSegBg).toBe(ground)
})

test.each([
  ['a light accent stays', { accent: '#ffd166' }, '#ffd166'],
  ['a dark one gives way to the text', { accent: '#172536', accentText: '#ffffff' }, '#ffffff'],
])('of figures on a dark header %s', async (_, theme, colour) => {
  const skin = await worn({ ...theme, assetCardAccent: theme.accent })
  // The pale accent reaches 3:1 on the default header; the dark one doesn't, so the header's text
  // colour stands in for both accents.
  expect([skin.headerAccent, skin.headerAssetAccent]).toEqual([colour, colour])
  expect(contrastOf(rgb(colour), rgb(skin.headerBg))).toBeGreaterThanOrEqual(3)
})
