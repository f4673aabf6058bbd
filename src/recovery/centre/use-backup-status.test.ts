/*
 * Lets the mocked saving answer `false`, as when a person declines the file, and checks that no
 * dialog opens.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { ensureRepositoryReady } from '@/storage/session'
import { signIn } from '@/storage/test-tab'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { saveFile } from '@/ui/save-file'
import { useBackupStatus } from './use-backup-status'

vi.mock('@/ui/save-file', () => ({ saveFile: vi.fn(async () => false) }))

test('whoever does not take the file is told neither of a success nor of a failure', async () => {
  signIn()
  await ensureRepositoryReady()
  const scope = effectScope()
  // The composable registers clean-up with `onScopeDispose`, so it runs inside a scope that the
  // test can stop.
  await scope.run(useBackupStatus)!.exportPackage(() => undefined)
  scope.stop()
  expect(saveFile).toHaveBeenCalled()
  expect(globalDialog.visible).toBe(false)
})
