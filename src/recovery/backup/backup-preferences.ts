import { announce } from '@/platform/events'
import { recall, recallAnew, remember } from '@/platform/remember'

// What a person is told of their backups, and how they want to be reminded of the next.

export interface BackupPreferences {
  reminders: boolean
  /** The latest export. */
  attempt: BackupAttempt | null
  /** The export whose file the person says they have looked at and kept. */
  confirmed: BackupConfirmation | null
}

export interface BackupAttempt {
  id: string
  at: number
  status: 'preparing' | 'download-started' | 'failed'
  bytes?: number
  encrypted?: boolean
}

export interface BackupConfirmation {
  attemptId: string
  exportedAt: number
  confirmedAt: number
}

const SCHEMA = 1
const STATES = ['preparing', 'download-started', 'failed']
const REMIND_AFTER_MS = 30 * 24 * 60 * 60 * 1000

/** With `fresh`, what found no room in the storage is forgotten: another page has written since. */
export function readBackupPreferences(owner: string, fresh = false): BackupPreferences {
  const key = keyOf(owner)
  const stored = isOwner(owner) ? parse(fresh ? recallAnew(key) : recall(key)) : undefined
  return {
    reminders: stored?.reminders !== false,
    attempt: readAttempt(stored?.attempt),
    confirmed: readConfirmation(stored?.confirmed),
  }
}

/** Tells whether it was stored. If not, it holds until the page is closed. */
export function writeBackupPreferences(owner: string, value: BackupPreferences): boolean {
  if (!isOwner(owner)) return false
  const text = remember(keyOf(owner), JSON.stringify({ schema: SCHEMA, ...value }))
  const persisted = localStorage.getItem(keyOf(owner)) === text
  announce('backup:preferences_changed', { owner, value, persisted })
  return persisted
}

export const setBackupReminders = (owner: string, reminders: boolean) =>
  writeBackupPreferences(owner, { ...readBackupPreferences(owner), reminders })

/** Gives the id of the attempt. */
export function beginBackupAttempt(owner: string): string {
  const id = crypto.randomUUID()
  const attempt: BackupAttempt = { id, at: Date.now(), status: 'preparing' }
  writeBackupPreferences(owner, { ...readBackupPreferences(owner), attempt })
  return id
}

/** Only the latest attempt is told of. */
export function updateBackupAttempt(
  owner: string,
  id: string,
  outcome: Pick<BackupAttempt, 'status' | 'bytes' | 'encrypted'>,
) {
  const preferences = readBackupPreferences(owner)
  if (preferences.attempt?.id !== id) return
  writeBackupPreferences(owner, { ...preferences, attempt: { ...preferences.attempt, ...outcome } })
}

/** Notes that the person has found the file and kept it. */
export function confirmBackupDownload(owner: string, attemptId: string): boolean {
  const preferences = readBackupPreferences(owner)
  const { attempt } = preferences
  if (attempt?.id !== attemptId || attempt.status !== 'download-started') return false
  const confirmed = { attemptId, exportedAt: attempt.at, confirmedAt: Date.now() }
  return writeBackupPreferences(owner, { ...preferences, confirmed })
}

export const isBackupReminderDue = ({ reminders, confirmed }: BackupPreferences, now = Date.now()) =>
  reminders && (!confirmed || now - confirmed.exportedAt >= REMIND_AFTER_MS)

const keyOf = (owner: string) => `cq_backup_preferences:u:${encodeURIComponent(owner)}`

const isOwner = (owner: string) => Boolean(owner) && owner !== 'guest'

function parse(text: string | null) {
  try {
    const value = JSON.parse(text ?? '')
    return value?.schema === SCHEMA ? value : undefined
  } catch {
    return undefined
  }
}

function readAttempt(stored?: Partial<BackupAttempt>): BackupAttempt | null {
  const { id, at, status, bytes, encrypted } = stored ?? {}
  if (typeof id !== 'string' || !isTime(at) || !status || !STATES.includes(status)) return null
  return {
    id,
    at,
    status,
    ...(Number.isSafeInteger(bytes) && bytes! >= 0 && { bytes }),
    ...(typeof encrypted === 'boolean' && { encrypted }),
  }
}

function readConfirmation(stored?: Partial<BackupConfirmation>): BackupConfirmation | null {
  const { attemptId, exportedAt, confirmedAt } = stored ?? {}
  if (typeof attemptId !== 'string' || !isTime(exportedAt) || !isTime(confirmedAt)) return null
  return { attemptId, exportedAt, confirmedAt }
}

const isTime = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0
