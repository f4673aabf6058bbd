/*
 * Keeps the reminder times on the device and passes one of them to the alarm of the Android shell.
 * Saving does both, so the alarm follows the stored list.
 */
import { androidBridge, askShell } from '@/platform/bridges'
import { readCopy, writeCopy } from '@/link/copies/local-copies'

export interface ReminderSlot {
  /** As it was typed: `7:05` or `07:05`. */
  time: string
  enabled: boolean
}

const KEY = 'cq_reminders'
const EVENING: ReminderSlot = { time: '20:30', enabled: true }

/**
 * Takes `7:05` and `23:59`, but neither `24:00` nor `7:5`.
 */
export const isTime = (text: string) => /^([01]?\d|2[0-3]):[0-5]\d$/.test(text)

export function readReminders(): ReminderSlot[] {
  const stored = readCopy<ReminderSlot[]>(KEY)
  // The default is copied, so that changing the returned slot leaves `EVENING` as it is.
  return Array.isArray(stored) && stored.length ? stored : [{ ...EVENING }]
}

export function saveReminders(slots: ReminderSlot[]) {
  writeCopy(KEY, slots)
  syncReminderAlarm(slots)
}

/** The shell has one alarm: the first time that is switched on rings. */
export function syncReminderAlarm(slots: ReminderSlot[]) {
  const time = slots.find((slot) => slot.enabled && isTime(slot.time))?.time
  // Without a time both numbers are 0, and the third argument below tells the shell that nothing
  // is to ring.
  const [hour = 0, minute = 0] = (time ?? '').split(':').map(Number)
  askShell(
    () => androidBridge()?.scheduleDailyReminder?.(hour, minute, time !== undefined),
    'Sync reminder to native alarm failed:',
  )
}
