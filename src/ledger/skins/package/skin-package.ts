import type { SKIN_SPEC, SkinToken } from './skin-spec'

/** A skin that somebody made: colours, gradients and a few pictures, and nothing that could run. */
export interface SkinPackage {
  schema: typeof SKIN_SPEC.schema
  manifest: SkinManifest
  theme: SkinThemeTokens
  /** By their names: `images/background.webp`. */
  assets: Record<string, SkinAsset>
}

export interface SkinManifest {
  /** The author's own name for the work. */
  id: string
  name: string
  version: string
  author: string
  description: string
  license: string
  tag: string
  /** The name of a picture. */
  preview?: string
}

export interface SkinThemeTokens extends Record<SkinToken, string> {
  isDark: boolean
  /** The name of a picture, and so are the following. */
  headerBgImage?: string
  characterAvatar?: string
  frames?: string[]
}

export interface SkinAsset {
  mime: SkinImageType
  /** The picture in Base64. */
  data: string
}

export type SkinImageType = 'image/png' | 'image/jpeg' | 'image/webp'
