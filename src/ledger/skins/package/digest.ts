import { canonicalJson } from '@/base/canonical-json'
import { sha256 } from '@/base/sha256'
import type { SkinPackage } from './skin-package'

/** By it the page, the server and the official packs name the same content. */
export const skinDigest = (skin: SkinPackage): Promise<string> =>
  sha256(new TextEncoder().encode(canonicalJson(skin)))
