import type { SkinImageType } from './skin-package'

/** Unpacks a picture and tells its size in pixels. */
export type DecodePicture = (
  bytes: Uint8Array<ArrayBuffer>,
  mime: SkinImageType,
) => Promise<{ width: number; height: number }>
