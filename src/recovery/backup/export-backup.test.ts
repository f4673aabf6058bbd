/*
 * Exports a filled ledger with the saving of the file mocked, reads that file back and compares it
 * with what the store held. Two further tests cover the ways in which no file comes of it: the
 * person declines it, or signs out halfway. The three results `true`, `undefined` and `false` go
 * with the statuses `download-started`, `preparing` and `failed`. Each test looks these up under
 * the user id that the hook gets from signing in.
 */
import { Blob as StoredBlob } from 'node:buffer'
import { beforeEach, expect, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { ensureRepositoryReady, resetRepositorySession, withSessionStore } from '@/storage/session'
import { recoverySnapshot } from '@/storage/store/stored-records'
import { signIn } from '@/storage/test-tab'
import { saveFile } from '@/ui/save-file'
import { attachmentBytes } from '../package/attachment-bytes'
import { decryptRecoveryPackage } from '../package/encryption'
import { parseRecoveryPackage } from '../package/parse-package'
import { fillLedger } from '../package/test-package'
import { readBackupPreferences } from './backup-preferences'
import { exportLocalBackup } from './export-backup'

vi.mock('@/ui/save-file', () => ({ saveFile: vi.fn() }))

const PASSWORD = '稻花香里说丰年，听取蛙声'

let userId: string
beforeEach(async () => {
  vi.stubGlobal('Blob', StoredBlob)
  // Forgets the calls and the answer of the test before, so that `lastCall` and
  // `not.toHaveBeenCalled` speak of one test only.
  vi.mocked(saveFile).mockReset().mockResolvedValue(true)
  userId = signIn()
  await ensureRepositoryReady()
  await withSessionStore(fillLedger)
})

test.each([undefined, PASSWORD])(
  'a ledger goes out and comes back the same (password: %s)',
  async (password) => {
    const plans = `cq_scheduled_plans:u:${userId}:b:trip`
    localStorage.setItem(plans, '[{"id":"rent"}]')
    localStorage.setItem(`cq_cached_books:u:${userId}`, '[{"id":"home","proof":"Zm9y-bWFt_YQ"}]')
    // The store and the package differ in their names, `outbox` against `outbox_events`, and in
    // how they hold a picture. So these two are taken out and the rest is compared as a whole.
    const { outbox, local_attachments, ...held } = await withSessionStore(recoverySnapshot)
    expect(await exportLocalBackup(password)).toBe(true)

    const [name, file] = vi.mocked(saveFile).mock.lastCall!
    const text = await file.text()
    const { data, ...read } = await parseRecoveryPackage(
      password ? (await decryptRecoveryPackage(text, password)).text : text,
    )
    const { outbox_events, local_attachments: pictures, ...records } = data
    expect({ records, outbox_events }).toEqual({ records: held, outbox_events: outbox })
    expect(await Promise.all(pictures.map(attachmentBytes))).toEqual(
      await Promise.all(local_attachments.map(async ({ blob }) => new Uint8Array(await blob.arrayBuffer()))),
    )
    expect(read).toMatchObject({
      user_key: userId,
      sidecars: [
        { key: `cq_active_book_${userId}`, value: 'home' },
        // Without the proof by which a device goes on in its owner's name.
        { key: `cq_cached_books:u:${userId}`, value: '[{"id":"home"}]' },
        { key: plans },
      ],
      manifest: { unavailable_images: [{ book_id: 'home', source: '/old.jpg' }] },
    })
    // A moment such as 2024-05-06T01:02:03.004Z stands in the name as 2024-05-06T01-02-03-004Z.
    expect(name).toBe(`禾禾记账_离线恢复包_${read.exported_at.replace(/[:.]/g, '-')}.json`)
    expect(readBackupPreferences(userId).attempt).toMatchObject({
      status: 'download-started',
      bytes: file.size,
      encrypted: Boolean(password),
    })
  },
)

test('a file that its owner did not take is no backup', async () => {
  vi.mocked(saveFile).mockResolvedValue(false)
  expect(await exportLocalBackup()).toBeUndefined()
  expect(readBackupPreferences(userId).attempt).toMatchObject({ status: 'preparing' })
})

test('whoever signs out meanwhile gets no file', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // Listens before the export starts, so that the event can't be missed. It comes when the attempt
  // is noted, which puts the sign-out between that note and the handing over of the file.
  const isBegun = new Promise((resolve) => listen('backup:preferences_changed', resolve))
  const exported = exportLocalBackup()
  await isBegun
  localStorage.removeItem('cq_token')
  resetRepositorySession()
  expect(await exported).toBe(false)
  expect(saveFile).not.toHaveBeenCalled()
  expect(readBackupPreferences(userId).attempt).toMatchObject({ status: 'failed' })
  log.mockRestore()
})
