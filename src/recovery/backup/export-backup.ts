/*
 * Packs the ledger of the current session into one file and notes in the backup preferences how
 * far the attempt came. `exportLocalBackup` opens the attempt and settles it, while `exportLedger`
 * reads, packs and hands over. A declined file leaves the attempt at the status with which it
 * began.
 */
import { deepEqual } from '@/base/deep-equal'
import { Failure } from '@/base/failure'
import {
  assertSessionCurrent,
  ensureRepositoryReady,
  ensureSession,
  withSessionStore,
  type LedgerSession,
} from '@/storage/session'
import { recoverySnapshot } from '@/storage/store/stored-records'
import { offlineRecoveryEntry } from '@/ui/stored-switch'
import { downloadRecoveryPackage } from '../package/download-package'
import { captureRecoverySidecars } from '../package/sidecars'
import { createRecoveryPackage } from '../package/write-package'
import { beginBackupAttempt, updateBackupAttempt } from './backup-preferences'

/**
 * Hands the whole ledger of this device to its owner as one file. Tells whether that went well, and notes it. Gives
 * nothing when they did not take the file.
 */
export async function exportLocalBackup(password?: string): Promise<boolean | undefined> {
  try {
    await ensureRepositoryReady()
    const session = ensureSession()
    const attempt = beginBackupAttempt(session.userId)
    try {
      const file = await exportLedger(session, password)
      if (!file) return undefined
      updateBackupAttempt(session.userId, attempt, { status: 'download-started', ...file })
    } catch (error) {
      updateBackupAttempt(session.userId, attempt, { status: 'failed' })
      // Thrown on so that the outer `catch` logs it and answers `false`, and the switch below is
      // not turned.
      throw error
    }
    offlineRecoveryEntry.turn(true)
    return true
  } catch (error) {
    console.error('[Backup] 本地备份导出失败:', error)
    return false
  }
}

async function exportLedger(session: LedgerSession, password?: string) {
  const { userId } = session
  // Goes along into packing and download, so that a session which ends during either stops the
  // export.
  const guard = () => assertSessionCurrent(session)
  const sidecars = captureRecoverySidecars(userId)
  const snapshot = await withSessionStore(recoverySnapshot)
  // The sidecars lie outside the store, so the snapshot does not cover them. If they differ before
  // and after it, the two halves might not belong together.
  if (!deepEqual(sidecars, captureRecoverySidecars(userId))) {
    throw new Failure('本地资料在备份期间发生变化，请重试')
  }
  const file = await createRecoveryPackage(userId, snapshot, sidecars, {
    encrypted: Boolean(password),
    guard,
  })
  return downloadRecoveryPackage(file, password, guard)
}
