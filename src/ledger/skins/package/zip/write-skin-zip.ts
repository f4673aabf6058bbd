import { zipSync } from 'fflate'
import { decodeBase64 } from '@/base/base64'
import { finishNow } from '@/base/slices'
import type { SkinPackage } from '../skin-package'

/** Packs a validated package the way its author would: `skin.json`, and the pictures beside it. */
export function writeSkinZip(skin: SkinPackage): Uint8Array<ArrayBuffer> {
  const config = JSON.stringify({ ...skin, assets: {} }, undefined, 2)
  const pictures = Object.entries(skin.assets).map(([name, { data }]) => [
    name,
    finishNow(decodeBase64(data, '', '')),
  ])
  const files = { 'skin.json': new TextEncoder().encode(config), ...Object.fromEntries(pictures) }
  // The time of packing would make another archive of the same package.
  return zipSync(files, { level: 6, mtime: new Date(1980, 0, 1) })
}
