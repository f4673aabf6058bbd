import type { SkinPackage } from '@/ledger/skins/package/skin-package'

// The skins from packages that a person has on this device. Each account has its own, and so has whoever isn't signed in.

export interface InstalledSkinRecord {
  key: string
  /** Whose it is: the id of a user, or `guest`. */
  scope: string
  /** `local_…` for a skin from a file, `usr_…` for a published one. */
  id: string
  package: SkinPackage
}

/** Keeps a package that `parseSkinFile` has read, and gives the skin's id. Nobody wears it yet: see `selectSkin`. */
export async function installSkinPackage(skin: SkinPackage, id?: string): Promise<string> {
  throw new Error('not written yet', { cause: [skin, id] })
}

export async function listInstalledSkins(): Promise<InstalledSkinRecord[]> {
  throw new Error('not written yet')
}

/** Makes an installed skin ready to be worn, and tells whether there is one. */
export async function restoreInstalledSkin(id: string): Promise<boolean> {
  throw new Error('not written yet', { cause: id })
}

export async function removeInstalledSkin(id: string): Promise<void> {
  throw new Error('not written yet', { cause: id })
}

/** The same for a skin that may have to be fetched. One that is no longer public fails, whatever is kept here. */
export async function ensureRemoteSkin(id: string): Promise<boolean> {
  throw new Error('not written yet', { cause: id })
}
