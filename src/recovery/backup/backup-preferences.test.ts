/*
 * Checks what is noted of a person's backups, from the start of an export to the next reminder. An
 * export goes through begin, update and confirm, and the last two act only on the id of the latest
 * attempt. The other tests read notes that are malformed or couldn't be stored.
 */
import { expect, test, vi } from 'vitest'
import {
  beginBackupAttempt,
  confirmBackupDownload,
  isBackupReminderDue,
  readBackupPreferences,
  setBackupReminders,
  updateBackupAttempt,
} from './backup-preferences'

const DAY = 86_400_000
const KEY = 'cq_backup_preferences:u:lin'

test('a reminder comes 30 days after the last export that somebody has kept', () => {
  expect(isBackupReminderDue(readBackupPreferences('lin'))).toBe(true)
  const failed = beginBackupAttempt('lin')
  updateBackupAttempt('lin', failed, { status: 'failed' })
  expect(confirmBackupDownload('lin', failed)).toBe(false)

  const attempt = beginBackupAttempt('lin')
  // An update with the older id is ignored, so the new attempt is still preparing and can't be
  // confirmed.
  updateBackupAttempt('lin', failed, { status: 'download-started' })
  expect(confirmBackupDownload('lin', attempt)).toBe(false)
  updateBackupAttempt('lin', attempt, { status: 'download-started', bytes: 7, encrypted: true })
  expect(confirmBackupDownload('lin', attempt)).toBe(true)

  const { attempt: told, ...preferences } = readBackupPreferences('lin')
  expect(told).toMatchObject({ id: attempt, bytes: 7, encrypted: true })
  // The days count from the export, not from its confirmation: 29 are too few, exactly 30 are
  // enough.
  const isDueAfter = (days: number) =>
    isBackupReminderDue({ ...preferences, attempt: told }, told!.at + days * DAY)
  expect([29, 30].map(isDueAfter)).toEqual([false, true])
  setBackupReminders('lin', false)
  expect(isBackupReminderDue(readBackupPreferences('lin'), told!.at + 99 * DAY)).toBe(false)
  expect(readBackupPreferences('mei').confirmed).toBeNull()
})

// Another schema voids the whole note, so reminders fall back to true. An unknown status costs
// only the attempt, and reminders stay false.
test.each([
  ['of another form', { schema: 2, reminders: false }, true],
  [
    'with a state that is none',
    { schema: 1, reminders: false, attempt: { id: 'a', at: 1, status: 'done' } },
    false,
  ],
])('a note %s is read as far as it can be', (_, stored, reminders) => {
  localStorage.setItem(KEY, JSON.stringify(stored))
  expect(readBackupPreferences('lin')).toEqual({ reminders, attempt: null, confirmed: null })
})

test('what finds no room holds for this page, until another page has written', () => {
  const heard = vi.fn()
  window.addEventListener('backup:preferences_changed', (event) => heard((event as CustomEvent).detail), {
    once: true,
  })
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(setBackupReminders('mei', false)).toBe(false)
  full.mockRestore()
  expect(heard).toHaveBeenCalledWith(expect.objectContaining({ owner: 'mei', persisted: false }))
  expect(readBackupPreferences('mei').reminders).toBe(false)
  // A fresh read forgets the value held for this page; nothing was stored for mei, so the default
  // returns.
  expect(readBackupPreferences('mei', true).reminders).toBe(true)
})
