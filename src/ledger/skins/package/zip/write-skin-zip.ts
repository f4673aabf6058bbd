import type { SkinPackage } from '../skin-package'

/** Packs a validated package the way its author would: `skin.json`, and the pictures beside it. */
export function writeSkinZip(skin: SkinPackage): Uint8Array<ArrayBuffer> {
  throw new Error('not written yet', { cause: skin })
}
