/*
 * Turns a chosen file into a validated skin package: cheap checks on size and type first, then
 * unpacking or parsing, then validation with the browser measuring the pictures.
 */
import { Failure } from '@/base/failure'
import { parseSkinJson } from '@/ledger/skins/package/parse-json'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import { SKIN_SPEC } from '@/ledger/skins/package/skin-spec'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { decodePicture } from './decode-picture'

/** The package in a file that somebody has chosen: a ZIP archive, or JSON with the pictures in it. */
export async function parseSkinFile(file: File): Promise<SkinPackage> {
  // Checked before the file is read, so an oversized one never gets into memory.
  if (file.size > SKIN_SPEC.maxPackageBytes) throw new Failure('皮肤包不得超过 2 MiB')
  if (file.type.startsWith('image/')) {
    throw new Failure('这是一张图片。请把它放进皮肤包的 images 文件夹，再导入整个 ZIP')
  }
  const bytes = new Uint8Array(await file.arrayBuffer())
  // Either sign is enough, since a file can come without a type or with a different ending.
  const isZip = /\.zip$/i.test(file.name) || file.type === 'application/zip'
  return validateSkinPackage(isZip ? await unpack(bytes) : parseSkinJson(bytes), decodePicture)
}

async function unpack(bytes: Uint8Array) {
  // Loaded on demand: whoever imports JSON doesn't fetch the ZIP reader.
  const { readSkinZip } = await import('@/ledger/skins/package/zip/read-skin-zip')
  return readSkinZip(bytes)
}
