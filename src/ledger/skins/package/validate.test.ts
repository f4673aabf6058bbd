/*
 * Runs the validator over the sample packages and over cases that a table of plain values can't
 * show: parsed JSON, filled-in defaults and decoders with answers of their own. No real picture is
 * decoded; the decoder is a stub that reports a size.
 */
import { expect, test, vi } from 'vitest'
import { SKIN_SPEC } from './skin-spec'
import {
  BAD_PACKAGES,
  extended,
  GOOD_PACKAGES,
  jpeg,
  lossless,
  lossy,
  picture,
  png,
  testPackage,
} from './test-packages'
import { validateSkinPackage } from './validate'

test.each(GOOD_PACKAGES)('a package is taken with %s', async (_, skin) => {
  const before = structuredClone(skin)
  const taken = await validateSkinPackage(skin)
  // Validation must leave its input as it was, since it builds a new package.
  expect(skin).toEqual(before)
  expect(Object.keys(taken.theme).length).toBeGreaterThan(Object.keys(SKIN_SPEC.tokens).length)
  // The result is itself a valid package and comes back unchanged. The strict comparison also
  // notices an optional member that is present but undefined.
  expect(await validateSkinPackage(taken)).toStrictEqual(taken)
})

test.each(BAD_PACKAGES)('%s: %s', async (sentence, _, skin) => {
  await expect(validateSkinPackage(skin)).rejects.toThrow(sentence)
})

// `JSON.parse` makes `__proto__` an ordinary member of its own, so `Object.keys` lists it and it
// is refused as unknown. The nested lists exhaust the stack in `JSON.stringify`, which `sizeOf`
// turns into the sentence about the format.
test.each([
  [
    'a member that changes what all objects know',
    '{"__proto__": {"headerBg": "url(a)"}}',
    'theme 含不支持字段',
  ],
  [
    'lists within lists without end',
    `{"accent": ${'['.repeat(1e5)}${']'.repeat(1e5)}}`,
    '请选择 hehe-skin/v1',
  ],
])('a file is refused with %s', async (_, theme, sentence) => {
  const skin = { ...testPackage(), theme: JSON.parse(theme) }
  await expect(validateSkinPackage(skin)).rejects.toThrow(sentence)
})

test('texts are trimmed, colours written alike, and the rest is filled in', async () => {
  const skin = testPackage({ manifest: { name: ' 静海 ' }, theme: { accent: '#FFD167' } })
  expect(await validateSkinPackage(skin)).toMatchObject({
    manifest: { name: '静海', description: '', tag: '' },
    theme: { accent: '#ffd167', tabActive: '#805600' },
    assets: {},
  })
})

// The pair of numbers is what the decoder reports, not what the head says. An empty sentence means
// that the picture must be accepted: only a JPEG may come back with its sides exchanged.
test.each([
  ['a PNG', png(300, 200), 'image/png', [300, 200], ''],
  ['a JPEG', jpeg(300, 200), 'image/jpeg', [300, 200], ''],
  ['a JPEG that comes piece by piece', jpeg(300, 200, '\xc2'), 'image/jpeg', [300, 200], ''],
  ['a JPEG that was turned', jpeg(300, 200), 'image/jpeg', [200, 300], ''],
  ['a PNG that was turned', png(300, 200), 'image/png', [200, 300], '图片内容不完整'],
  ['a simple WebP', lossy(300, 200), 'image/webp', [300, 200], ''],
  ['an exact WebP', lossless(300, 200), 'image/webp', [300, 200], ''],
  ['a WebP with extras', extended(300, 200), 'image/webp', [300, 200], ''],
  ['another picture than the head tells', extended(300, 200), 'image/webp', [300, 100], '图片内容不完整'],
] as const)('%s is measured before it is decoded', async (_, content, mime, [width, height], sentence) => {
  const skin = testPackage({ assets: picture(content, mime) })
  const read = validateSkinPackage(skin, async () => ({ width, height }))
  if (sentence) await expect(read).rejects.toThrow(sentence)
  else await read
})

test('a picture that is too large is never decoded', async () => {
  const decode = vi.fn()
  await expect(validateSkinPackage(testPackage({ assets: picture(png(4096, 1)) }), decode)).rejects.toThrow()
  // The rejection alone could also come from the decoder's missing answer, so the call itself is
  // checked.
  expect(decode).not.toHaveBeenCalled()
})
