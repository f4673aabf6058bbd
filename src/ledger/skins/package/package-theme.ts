import type { SkinTheme } from '../catalogue'
import type { SkinPackage } from './skin-package'

/** What the page wears of a package that has been validated. */
export function skinPackageTheme(skin: SkinPackage, id: string): SkinTheme {
  throw new Error('not written yet', { cause: [skin, id] })
}
