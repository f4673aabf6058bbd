import type { DecodePicture } from './pictures'
import type { SkinPackage } from './skin-package'

/**
 * Takes over what it knows of a package, with defaults for what is missing, and refuses whatever it doesn't know. Nothing
 * else of a package may be used, wherever it comes from. Pictures are decoded only where there is a decoder: once, when
 * they come in.
 */
export async function validateSkinPackage(candidate: unknown, decode?: DecodePicture): Promise<SkinPackage> {
  throw new Error('not written yet', { cause: [candidate, decode] })
}
