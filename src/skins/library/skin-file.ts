import type { SkinPackage } from '@/ledger/skins/package/skin-package'

/** The package in a file that somebody has chosen: a ZIP archive, or JSON with the pictures in it. */
export async function parseSkinFile(file: File): Promise<SkinPackage> {
  throw new Error('not written yet', { cause: file })
}
