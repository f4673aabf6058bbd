/*
 * Turns an unknown value into a newly built `SkinPackage` or throws at the first broken rule.
 * Format and size come first, then texts and colours, and the costlier pictures after them. Names
 * that refer to pictures come last, because they are compared with the pictures that were
 * accepted. Each step returns what it has read, and the result is put together from these parts.
 */
import { decodeBase64 } from '@/base/base64'
import { Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import { finishNow, nextTurn } from '@/base/slices'
import { readColours } from './colours'
import { insist } from './insist'
import { checkPicture, type DecodePicture } from './pictures'
import type { SkinAsset, SkinImageType, SkinManifest, SkinPackage } from './skin-package'
import { PICTURE_NAME, SKIN_SPEC, SKIN_TOKENS } from './skin-spec'

type Members = Record<string, unknown>

/** The texts of a manifest, and how long they may be. */
const TEXTS = {
  id: [3, 40],
  name: [1, 40],
  version: [5, 20],
  author: [1, 60],
  description: [0, 500],
  license: [1, 30],
  tag: [0, 50],
} as const

/**
 * Three numbers from 0 to 9999 without leading zeros: `1.0.0` fits, `01.0.0` and `10000.0.0`
 * don't.
 */
const VERSION = /^(0|[1-9]\d{0,3})(\.(0|[1-9]\d{0,3})){2}$/
/**
 * Typed as unknown so that `includes` takes an unchecked value, while `satisfies` still holds the
 * entries to the known types.
 */
const PICTURE_TYPES: unknown[] = ['image/png', 'image/jpeg', 'image/webp'] satisfies SkinImageType[]
const NO_PACKAGE = '请选择 hehe-skin/v1 格式的皮肤包'
const NO_BASE64 = '图片须使用标准 base64 数据'

/**
 * Takes over what it knows of a package, with defaults for what is missing, and refuses whatever it doesn't know. Nothing
 * else of a package may be used, wherever it comes from. Pictures are decoded only where there is a decoder: once, when
 * they come in.
 */
export async function validateSkinPackage(candidate: unknown, decode?: DecodePicture): Promise<SkinPackage> {
  const isOfFormat =
    isObject(candidate) &&
    candidate.schema === SKIN_SPEC.schema &&
    hasOnly(candidate, ['schema', 'manifest', 'theme', 'assets'])
  insist(isOfFormat, NO_PACKAGE)
  // Counts bytes of UTF-8 in compact JSON, not characters: a Chinese character usually takes
  // three.
  insist(sizeOf(candidate) <= SKIN_SPEC.maxPackageBytes, '皮肤包不得超过 2 MiB')

  const { manifest, theme } = candidate
  insist(isObject(manifest) && hasOnly(manifest, [...Object.keys(TEXTS), 'preview']), 'manifest 含不支持字段')
  const texts = readTexts(manifest)
  const isTheme =
    isObject(theme) &&
    hasOnly(theme, ['isDark', ...SKIN_TOKENS, 'headerBgImage', 'characterAvatar', 'frames'])
  insist(isTheme && typeof theme.isDark === 'boolean', 'theme 含不支持字段')
  const colours = readColours(theme)
  const assets = await readAssets(candidate.assets ?? {}, decode)

  // A list of own names, so that `constructor`, which every plain object inherits, doesn't pass
  // for a picture.
  const names: unknown[] = Object.keys(assets)
  const headerBgImage = readName(theme.headerBgImage, names, 'headerBgImage 必须引用包内图片')
  const characterAvatar = readName(theme.characterAvatar, names, 'characterAvatar 必须引用包内图片')
  const frames = readFrames(theme.frames, names)
  const preview = readName(manifest.preview, names, 'preview 须引用包内图片')
  return {
    schema: SKIN_SPEC.schema,
    manifest: { ...texts, ...(preview && { preview }) },
    theme: {
      isDark: theme.isDark,
      ...colours,
      ...(headerBgImage && { headerBgImage }),
      ...(characterAvatar && { characterAvatar }),
      ...(frames && { frames }),
    },
    assets,
  }
}

function sizeOf(candidate: Members): number {
  try {
    return new TextEncoder().encode(JSON.stringify(candidate)).length
  } catch (cause) {
    // It holds itself, or lists within lists without end.
    throw new Failure(NO_PACKAGE, { cause })
  }
}

function readTexts(manifest: Members): SkinManifest {
  const texts = Object.entries(TEXTS).map(([member, [least, most]]) => {
    // Null counts as absent, and both become an empty text. Only `description` and `tag` allow a
    // length of 0, so the other texts are required.
    const given = manifest[member] ?? ''
    const text = typeof given === 'string' ? given.trim() : undefined
    const isInOrder = text !== undefined && text.length >= least && text.length <= most
    // Looks at the text before trimming, which would remove a tab at the end unnoticed. The cast
    // holds because `isInOrder` is already false for anything but a string.
    insist(isInOrder && !hasControls(given as string), `${member} 长度或格式不正确`)
    return [member, text]
  })
  const read: SkinManifest = Object.fromEntries(texts)
  insist(/^[a-z][a-z0-9_-]+$/.test(read.id), 'id 只支持小写字母、数字、下划线和短横线')
  insist(VERSION.test(read.version), '版本格式应为 1.0.0')
  insist((SKIN_SPEC.licenses as readonly string[]).includes(read.license), '请选择支持的许可证')
  return read
}

async function readAssets(assets: unknown, decode?: DecodePicture): Promise<SkinPackage['assets']> {
  insist(isObject(assets) && Object.keys(assets).length <= SKIN_SPEC.maxAssets, '最多允许 8 张图片')
  const read: SkinPackage['assets'] = {}
  // Counts decoded bytes, which are about three quarters of the Base64 text.
  let total = 0
  for (const [name, asset] of Object.entries(assets)) {
    const isNamed = PICTURE_NAME.test(name) && isObject(asset) && hasOnly(asset, ['mime', 'data'])
    // `hasOnly` would accept an object that lacks a member; the count makes sure that both are
    // there.
    insist(isNamed && Object.keys(asset).length === 2, '图片名称或字段不正确')
    // The cast proves nothing yet: the next line checks both values.
    const { mime, data } = asset as unknown as SkinAsset
    insist(PICTURE_TYPES.includes(mime) && typeof data === 'string', NO_BASE64)
    // A package may hold a megabyte of pictures, and the page has other things to do as well.
    await nextTurn()
    const bytes = finishNow(decodeBase64(data, NO_BASE64, NO_BASE64))
    total += bytes.length
    const fits = bytes.length > 0 && bytes.length <= SKIN_SPEC.maxAssetBytes
    insist(fits && total <= SKIN_SPEC.maxAssetTotalBytes, '单张图片最多 256 KiB，合计最多 1 MiB')
    await checkPicture(bytes, mime, decode)
    // Stored only after every check on this picture, and with just these two members.
    read[name] = { mime, data }
  }
  return read
}

function readFrames(frames: unknown, names: unknown[]): string[] | undefined {
  if (isMissing(frames)) return undefined
  // An absent list is fine, but an empty one is refused. The same picture may appear more than
  // once.
  const areFew = Array.isArray(frames) && frames.length >= 1 && frames.length <= 4
  insist(areFew && frames.every((name) => names.includes(name)), 'frames 需引用 1 至 4 张包内图片')
  // A copy, so that later changes to the caller's list don't reach the package.
  return [...frames]
}

function readName(name: unknown, names: unknown[], otherwise: string): string | undefined {
  if (isMissing(name)) return undefined
  // An empty text isn't treated as absent: it matches no picture and is refused.
  insist(names.includes(name), otherwise)
  return name as string
}

const isMissing = (value: unknown) => value === undefined || value === null

/**
 * Doesn't ask for any member to be present, so an empty object passes. A member that is set to
 * undefined still counts as one and needs a known name.
 */
const hasOnly = (value: Members, members: string[]) =>
  Object.keys(value).every((member) => members.includes(member))

/** Tabs and line breaks are among them. */
const hasControls = (text: string) => [...text].some((character) => character < ' ')
