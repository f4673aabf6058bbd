import { saveFile } from '@/ui/save-file'
import { encryptRecoveryPackage } from './encryption'
import type { PackageFile } from './recovery-package'

/**
 * Hands a package to the person, under a password if they want one, and gives nothing when they did not take it. `guard`
 * throws when it is no longer wanted.
 */
export async function downloadRecoveryPackage(
  { exported_at, text }: PackageFile,
  password?: string,
  guard = () => {},
): Promise<{ bytes: number; encrypted: boolean } | undefined> {
  const content = password ? await encryptRecoveryPackage(text, password) : text
  guard()
  const name = `禾禾记账_离线恢复包_${exported_at.replace(/[:.]/g, '-')}.json`
  const isTaken = await saveFile(name, new Blob([content], { type: 'application/json;charset=utf-8' }))
  return isTaken ? { bytes: content.size, encrypted: Boolean(password) } : undefined
}
