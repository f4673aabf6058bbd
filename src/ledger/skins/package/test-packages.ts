/*
 * Builds sample packages for tests, from the smallest acceptable one to packages that break a
 * rule. Pictures start as strings with one character for each byte, `asset` turns them into
 * Base64, and `testPackage` puts them into a package with whatever else a case changes. The two
 * tables at the end pair such packages with a description, and the bad ones also with the sentence
 * that must refuse them. The sizes here are tied to the limits in `SKIN_SPEC` and to the offsets
 * that `pictures.ts` reads, so a change there may need one here.
 */
import type { SkinImageType } from './skin-package'

// Packages good and bad, for whoever reads them: the page, the server and the scripts.

type Members = Record<string, unknown>

/**
 * `manifest` and `theme` are merged member by member into the defaults. Anything else is set on
 * the package itself, so a case can replace `schema` or add a member that the format doesn't know.
 */
interface Changes extends Members {
  manifest?: Members
  theme?: Members
  assets?: unknown
}

/** The least that is in order, with changes. */
export const testPackage = ({ manifest, theme, ...others }: Changes = {}) => ({
  schema: 'hehe-skin/v1',
  manifest: { id: 'abc', name: '静海', version: '1.0.0', author: '小禾', license: 'MIT', ...manifest },
  theme: { isDark: false, ...theme },
  ...others,
})

/**
 * Gives the lowest byte first, so `little` joins the list as it is and `big` turns it round: 300
 * in two bytes is 44, 1 for `little` and 1, 44 for `big`.
 */
const number = (value: number, length: number) =>
  Array.from({ length }, (_, index) => String.fromCharCode((value >>> (8 * index)) & 255))
const little = (value: number, length = 2) => number(value, length).join('')
const big = (value: number, length = 2) => number(value, length).reverse().join('')

// The heads of pictures, one character a byte. They tell their sizes, and hold nothing else.

export const png = (width = 1, height = 1, further = '') =>
  `\x89PNG\r\n\x1a\n${big(13, 4)}IHDR${big(width, 4)}${big(height, 4)}\x08\x02\0\0\0\0\0\0\0${further}`
/**
 * The segment's length of 17 is exactly what follows the marker: 2 for the length, 1 for the
 * depth, 4 for the sides and 10 zeros. Cutting off one character therefore makes it incomplete.
 * Another `marker` tells another kind of frame: `\xc2` is measured, `\xc3` is passed over.
 */
export const jpeg = (width = 1, height = 1, marker = '\xc0') =>
  `\xff\xd8\xff${marker}${big(17)}\x08${big(height)}${big(width)}${'\0'.repeat(10)}`
/**
 * The content starts at byte 20, where the measuring looks for it. The five zeros at the end bring
 * even the shortest kind, `VP8L` with five bytes of content, to the 30 bytes that are required.
 * Both length fields stay zero, as the measuring doesn't read them.
 */
const webp = (kind: string, content: string) => `RIFF\0\0\0\0WEBP${kind}\0\0\0\0${content}\0\0\0\0\0`
/**
 * Three bytes of frame tag come first, so the start code `9d 01 2a` lies at byte 23 and the sides
 * at 26 and 28.
 */
export const lossy = (width: number, height: number) =>
  webp('VP8 ', `\0\0\0\x9d\x01*${little(width)}${little(height)}`)
/**
 * The slash is the byte 0x2f that opens this kind. Both sides share one number of four bytes: the
 * width less one in the low 14 bits, the height less one in the next 14.
 */
export const lossless = (width: number, height: number) =>
  webp('VP8L', `/${little((width - 1) | ((height - 1) << 14), 4)}`)
/**
 * The flags lie at byte 20, and bit 2 in them marks an animation. The sides follow at 24 and 27,
 * three bytes each and less one.
 */
export const extended = (width: number, height: number, flags = '\0') =>
  webp('VP8X', `${flags}\0\0\0${little(width - 1, 3)}${little(height - 1, 3)}`)

/**
 * `btoa` takes characters up to 255 only, which the heads above keep to by writing one byte a
 * character.
 */
export const asset = (content = png(), mime: SkinImageType = 'image/png') => ({ mime, data: btoa(content) })
/**
 * The name stays `images/a.png` for other types as well. Validation doesn't compare the ending
 * with `mime`, so a JPEG or WebP under this name is still judged by its content alone.
 */
export const picture = (...given: Parameters<typeof asset>) => ({ 'images/a.png': asset(...given) })

const gradient = (...stops: string[]) => `linear-gradient(135deg, ${stops.join(', ')})`
const headerBg = (value: string) => testPackage({ theme: { headerBg: value } })
/**
 * The zeros follow a head of 33 bytes, so 256 already exceeds the limit for one picture. At 250
 * each picture passes by itself and four together make 1,024,132 bytes; the fifth goes beyond 1
 * MiB. As Base64 the five still stay below the 2 MiB for a package, so the sum of the pictures is
 * what decides. The walk through the PNG reads the zeros as empty chunks.
 */
const kilobytes = (count: number) => asset(png(1, 1, '\0'.repeat(count * 1024)))

/**
 * Each description completes the name of a test. Several rows stand right at a limit: two stops
 * may share the place 0%, and a side may be exactly 2048.
 */
export const GOOD_PACKAGES: [what: string, skin: unknown][] = [
  ['nothing but the necessary', testPackage()],
  [
    'what is absent may be null',
    testPackage({ manifest: { tag: null }, theme: { accent: null, frames: null }, assets: null }),
  ],
  ['a plain colour in capitals', headerBg('#16324F')],
  [
    'colours that meet, with blanks and line breaks',
    headerBg('linear-gradient(0deg,#16324f\n0%,\t#234d65  0% , #16324F 100%)'),
  ],
  [
    'all that pictures can be used for',
    testPackage({
      manifest: { preview: 'images/a.png' },
      theme: {
        headerBgImage: 'images/a.png',
        characterAvatar: 'images/a.png',
        frames: ['images/a.png', 'images/b_-1.webp'],
      },
      assets: { ...picture(), 'images/b_-1.webp': asset(lossy(2048, 2048), 'image/webp') },
    }),
  ],
]

/**
 * Validation stops at the first broken rule, so the sentence also pins the order of checks. The
 * long description is 2.1 million bytes in UTF-8 and fails on the package's size before its own
 * limit of 500 is looked at. The gradient followed by `url(a)` fails on its stops, because the
 * gradient pattern reaches to the last parenthesis and leaves `9%)` as part of a stop. The colour
 * of 257 characters is one too long and never gets to the check of its form.
 */
export const BAD_PACKAGES: [sentence: string, what: string, skin: unknown][] = [
  ...[null, [], 'hehe-skin/v1', {}, testPackage({ schema: 'hehe-skin/v2' }), testPackage({ script: '' })].map(
    (skin, index): [string, string, unknown] => ['请选择 hehe-skin/v1 格式的皮肤包', `form ${index}`, skin],
  ),
  ['皮肤包不得超过 2 MiB', 'a long text', testPackage({ manifest: { description: '海'.repeat(700_000) } })],
  ['manifest 含不支持字段', 'a homepage', testPackage({ manifest: { homepage: 'https://example.com' } })],
  ['manifest 含不支持字段', 'no manifest', { ...testPackage(), manifest: undefined }],
  ['id 长度或格式不正确', 'a short id', testPackage({ manifest: { id: 'ab' } })],
  ['id 只支持小写字母、数字、下划线和短横线', 'capitals', testPackage({ manifest: { id: 'Abc' } })],
  ['name 长度或格式不正确', 'blanks', testPackage({ manifest: { name: ' \u3000' } })],
  ['name 长度或格式不正确', 'a tab', testPackage({ manifest: { name: '静海\t' } })],
  ['version 长度或格式不正确', 'two numbers', testPackage({ manifest: { version: '1.0' } })],
  ['版本格式应为 1.0.0', 'a leading zero', testPackage({ manifest: { version: '01.0.0' } })],
  ['版本格式应为 1.0.0', 'a long number', testPackage({ manifest: { version: '10000.0.0' } })],
  ['请选择支持的许可证', 'another licence', testPackage({ manifest: { license: 'GPL' } })],
  ['theme 含不支持字段', 'a text for a boolean', testPackage({ theme: { isDark: 'true' } })],
  ['theme 含不支持字段', 'a style of its own', testPackage({ theme: { css: 'body{display:none}' } })],
  [
    'accent 必须是 #RRGGBB',
    'another way to write a colour',
    testPackage({ theme: { accent: 'rgb(0,0,0)' } }),
  ],
  ['accent 格式不正确', 'a very long colour', testPackage({ theme: { accent: '#'.repeat(257) } })],
  ['背景只支持十六进制颜色或线性渐变', 'an address', headerBg("url('https://example.com/a.png')")],
  ['渐变色标须从小到大', 'more than a gradient', headerBg(`${gradient('#000000 0%', '#000000 9%')}, url(a)`)],
  [
    '背景只支持十六进制颜色或线性渐变',
    'more than a turn',
    headerBg('linear-gradient(400deg, #000000 0%, #000000 9%)'),
  ],
  [
    '渐变需要 2 至 4 个色标',
    'five colours',
    headerBg(gradient(...[1, 2, 3, 4, 5].map((at) => `#000000 ${at}%`))),
  ],
  ['渐变色标须从小到大', 'colours that go back', headerBg(gradient('#000000 50%', '#000000 40%'))],
  ['渐变色标须从小到大', 'a colour beyond the end', headerBg(gradient('#000000 50%', '#000000 101%'))],
  [
    '渐变色标须从小到大',
    'a space that browsers refuse',
    headerBg(gradient('#000000\u3000 0%', '#000000 9%')),
  ],
  [
    'headerText 与背景对比度须至少为 4.5:1',
    'one light colour under white text',
    headerBg(gradient('#16324f 0%', '#ffffff 9%')),
  ],
  [
    'headerSubText 与背景对比度须至少为 3:1',
    'dark on dark',
    testPackage({ theme: { headerSubText: '#16324f' } }),
  ],
  [
    '最多允许 8 张图片',
    'nine pictures',
    testPackage({
      assets: Object.fromEntries(Array.from('123456789', (name) => [`images/${name}.png`, asset()])),
    }),
  ],
  ['图片名称或字段不正确', 'an ending in capitals', testPackage({ assets: { 'images/a.PNG': asset() } })],
  [
    '图片名称或字段不正确',
    'a way out of the folder',
    testPackage({ assets: { 'images/../a.png': asset() } }),
  ],
  [
    '图片名称或字段不正确',
    'a third member',
    testPackage({ assets: { 'images/a.png': { ...asset(), href: '' } } }),
  ],
  [
    '图片须使用标准 base64 数据',
    'a drawing that can run scripts',
    testPackage({ assets: { 'images/a.png': { ...asset(), mime: 'image/svg+xml' } } }),
  ],
  [
    '图片须使用标准 base64 数据',
    'a way out of the quotes',
    testPackage({ assets: { 'images/a.png': { ...asset(), data: "');a" } } }),
  ],
  [
    '图片须使用标准 base64 数据',
    'a line break',
    testPackage({ assets: { 'images/a.png': { ...asset(), data: `${asset().data}\n` } } }),
  ],
  [
    '图片须使用标准 base64 数据',
    'no padding',
    testPackage({ assets: { 'images/a.png': { ...asset(), data: 'YQ' } } }),
  ],
  ['单张图片最多 256 KiB，合计最多 1 MiB', 'an empty picture', testPackage({ assets: picture('') })],
  [
    '单张图片最多 256 KiB，合计最多 1 MiB',
    'a large picture',
    testPackage({ assets: { 'images/a.png': kilobytes(256) } }),
  ],
  [
    '单张图片最多 256 KiB，合计最多 1 MiB',
    'many pictures',
    testPackage({
      assets: Object.fromEntries(Array.from('12345', (name) => [`images/${name}.png`, kilobytes(250)])),
    }),
  ],
  ['请使用静态图片', 'a moving PNG', testPackage({ assets: picture(png(1, 1, '\0\0\0\0acTL\0\0\0\0')) })],
  ['请使用静态图片', 'a moving WebP', testPackage({ assets: picture(extended(1, 1, '\x02'), 'image/webp') })],
  ['图片格式或内容不正确', 'a PNG called JPEG', testPackage({ assets: picture(png(), 'image/jpeg') })],
  [
    '图片格式或内容不正确',
    'a JPEG that browsers can not read',
    testPackage({ assets: picture(jpeg(1, 1, '\xc3'), 'image/jpeg') }),
  ],
  [
    'JPEG 数据不完整',
    'a JPEG that breaks off',
    testPackage({ assets: picture(jpeg().slice(0, -1), 'image/jpeg') }),
  ],
  [
    'JPEG 结构无效',
    'a JPEG without a structure',
    testPackage({ assets: picture('\xff\xd8abcd', 'image/jpeg') }),
  ],
  ['图片尺寸不能超过 2048px', 'a wide picture', testPackage({ assets: picture(png(4096, 100)) })],
  ['图片尺寸不能超过 2048px', 'a picture without height', testPackage({ assets: picture(png(1, 0)) })],
  [
    'headerBgImage 必须引用包内图片',
    'a picture that is missing',
    testPackage({ theme: { headerBgImage: 'images/b.png' }, assets: picture() }),
  ],
  [
    'headerBgImage 必须引用包内图片',
    'a name that every object knows',
    testPackage({ theme: { headerBgImage: 'constructor' } }),
  ],
  [
    'characterAvatar 必须引用包内图片',
    'an address for a picture',
    testPackage({ theme: { characterAvatar: 'https://example.com/a.png' } }),
  ],
  ['frames 需引用 1 至 4 张包内图片', 'no frames', testPackage({ theme: { frames: [] } })],
  [
    'preview 须引用包内图片',
    'a preview that is missing',
    testPackage({ manifest: { preview: 'images/a.png' } }),
  ],
]
