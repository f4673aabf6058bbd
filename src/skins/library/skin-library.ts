import { Failure } from '@/base/failure'
import { skinDigest } from '@/ledger/skins/package/digest'
import { skinPackageTheme } from '@/ledger/skins/package/package-theme'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { ask } from '@/link/requests/ask'
import { getUserKey } from '@/platform/app-storage'
import { answer, smallDatabase } from '@/platform/database'
import { announce } from '@/platform/events'
import { isCustomSkinId, registerCustomSkin } from '@/ui/skins/skins'
import { decodePicture } from './decode-picture'

// The skins from packages that a person has on this device. Each account has its own, and so has whoever isn't signed in.

export interface InstalledSkinRecord {
  key: string
  /** Whose it is: the id of a user, or `guest`. */
  scope: string
  /** `local_…` for a skin from a file, `usr_…` for a published one. */
  id: string
  package: SkinPackage
}

const MOST_SKINS = 12
const IS_FULL =
  '皮肤存储失败，原装扮保持不变：一台设备最多放 12 款，请先从「进入工坊」打开「本机已安装」，移除一款'

const library = smallDatabase('coinquill-skin-packages-v1', {
  packages: { keyPath: 'key', indexes: { scope: 'scope' } },
})
const packagesIn = (transaction: IDBTransaction) => transaction.objectStore('packages')
const keyOf = (scope: string, id: string) => `${scope}:${id}`

/** Keeps a package that has been read, and gives the skin's id. Nobody wears it yet: see `selectSkin`. */
export async function installSkinPackage(read: SkinPackage, publishedId?: string): Promise<string> {
  const scope = getUserKey()
  const skin = await validateSkinPackage(read)
  const id = publishedId ?? `local_${(await skinDigest(skin)).slice(0, 24)}`
  if (!isCustomSkinId(id) || scope !== getUserKey()) throw new Failure('账号已切换或皮肤标识无效')
  const record: InstalledSkinRecord = { key: keyOf(scope, id), scope, id, package: skin }
  await library('readwrite', async (transaction) => {
    await checkRoom(transaction, scope, id)
    packagesIn(transaction).put(record)
  })
  if (scope !== getUserKey()) throw new Failure('账号已切换，未应用旧账号装扮')
  registerCustomSkin(skinPackageTheme(skin, id))
  announce('skins:installed')
  return id
}

async function checkRoom(transaction: IDBTransaction, scope: string, id: string) {
  const known = await answer(packagesIn(transaction).index('scope').getAllKeys(scope))
  if (known.length >= MOST_SKINS && !known.includes(keyOf(scope, id))) throw new Failure(IS_FULL)
}

/** Leaves out what is no longer in order. */
export async function listInstalledSkins(): Promise<InstalledSkinRecord[]> {
  const scope = getUserKey()
  const records = await library('readonly', async (transaction) => {
    const packages = packagesIn(transaction)
    const found: InstalledSkinRecord[] = []
    // One by one: all at once would hold up the page.
    for (const key of await answer(packages.index('scope').getAllKeys(scope))) {
      found.push(await answer(packages.get(key)))
    }
    return found
  })
  const installed: InstalledSkinRecord[] = []
  for (const record of records) {
    const skin = await validateSkinPackage(record.package).catch(() => undefined)
    if (scope !== getUserKey()) return []
    if (skin) installed.push({ ...record, package: skin })
  }
  return installed
}

/** Makes an installed skin ready to be worn, and tells whether there is one. */
export async function restoreInstalledSkin(id: string): Promise<boolean> {
  const scope = getUserKey()
  const record: InstalledSkinRecord | undefined = await library('readonly', (transaction) =>
    answer(packagesIn(transaction).get(keyOf(scope, id))),
  )
  if (!record) return false
  const skin = await validateSkinPackage(record.package)
  if (scope !== getUserKey()) return false
  registerCustomSkin(skinPackageTheme(skin, id))
  return true
}

export async function removeInstalledSkin(id: string) {
  await library('readwrite', (transaction) => {
    packagesIn(transaction).delete(keyOf(getUserKey(), id))
  })
  announce('skins:installed')
}

/**
 * The same as `restoreInstalledSkin`, but a published skin that isn't here is fetched. What a version holds never changes,
 * so one that is here need not be fetched again. Whether it may still be worn the server says when it hears of the choice.
 */
export async function ensureRemoteSkin(id: string): Promise<boolean> {
  if (!id.startsWith('usr_')) return restoreInstalledSkin(id)
  const isHere = await restoreInstalledSkin(id).catch(() => false)
  if (!isHere) await fetchSkin(id)
  return true
}

async function fetchSkin(id: string) {
  const scope = getUserKey()
  await library('readonly', (transaction) => checkRoom(transaction, scope, id))
  const { data } = await ask('GET /api/skin-studio/packages/:id', { id }, '皮肤操作失败')
  const skin = await validateSkinPackage(data.package, decodePicture)
  const isMeant = data.id === id && data.digest === (await skinDigest(skin))
  if (!isMeant || scope !== getUserKey()) throw new Failure('皮肤内容校验失败')
  await installSkinPackage(skin, id)
}
