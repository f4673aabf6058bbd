import { Failure } from '@/base/failure'
import { answer, smallDatabase } from '@/platform/database'
import { offlineRecoveryEntry } from '@/ui/stored-switch'
import { parseRecoveryPackage } from './parse-package'
import type { PackageFile, PackageManifest, RecoveryPackage } from './recovery-package'
import { textToFile } from './text-to-file'

// Packages that somebody keeps on this device, to read them without their files. They belong to the device and not to a
// login, and nothing changes them.

export interface RecoveryPackageSummary {
  /** The digest of the package. */
  id: string
  user_key: string
  exported_at: string
  imported_at: string
  counts: PackageManifest['counts']
  unavailable_images: number
  bytes: number
}

interface KeptPackage {
  id: string
  file: Blob
}

const inDatabase = smallDatabase('CoinQuillOfflineRecovery', {
  packages: { keyPath: 'id' },
  summaries: { keyPath: 'id' },
})

/** Keeps the package that the person has looked at. One that is here already stays as it is. */
export async function importRecoveryPackage(text: string, digest: string): Promise<RecoveryPackageSummary> {
  const { integrity, user_key, exported_at, manifest } = await parseRecoveryPackage(text)
  if (integrity.digest !== digest) throw new Failure('恢复文件已改变，请重新预览')
  const kept: KeptPackage = { id: digest, file: await textToFile(text) }
  const summary: RecoveryPackageSummary = {
    id: digest,
    user_key,
    exported_at,
    imported_at: new Date().toISOString(),
    counts: manifest.counts,
    unavailable_images: manifest.unavailable_images.length,
    bytes: kept.file.size,
  }
  const stored = await inDatabase('readwrite', async (transaction) => {
    const summaries = transaction.objectStore('summaries')
    const former = await answer<RecoveryPackageSummary | undefined>(summaries.get(digest))
    if (former) return former
    transaction.objectStore('packages').add(kept)
    summaries.add(summary)
    return summary
  })
  offlineRecoveryEntry.turn(true)
  return stored
}

export const listRecoveryPackages = () =>
  inDatabase('readonly', (transaction) =>
    answer<RecoveryPackageSummary[]>(transaction.objectStore('summaries').getAll()),
  )

export async function readRecoveryPackage(id: string): Promise<RecoveryPackage> {
  const { text } = await keptPackageFile(id)
  return parseRecoveryPackage(await text.text())
}

/** The same as a file, to be handed out again. */
export const keptPackageFile = (id: string): Promise<PackageFile> =>
  inDatabase('readonly', async (transaction) => {
    const [kept, summary] = await Promise.all([
      answer<KeptPackage | undefined>(transaction.objectStore('packages').get(id)),
      answer<RecoveryPackageSummary | undefined>(transaction.objectStore('summaries').get(id)),
    ])
    if (!kept || !summary) throw new Failure('未找到恢复材料，请重新导入原文件')
    return { exported_at: summary.exported_at, text: kept.file }
  })
