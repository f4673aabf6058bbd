/*
 * Wraps the global Date so that any use that depends on the device's time zone sets a flag, and
 * adds the path of the test file to a list after its tests if the flag is set. The wrapping
 * happens once for each global object, while the flag starts anew with each file.
 */
import { appendFileSync } from 'node:fs'
import { afterAll, expect } from 'vitest'

// Notes which test files look at the device's own clock. The outcome of all others is the same in every zone.

const LOOKS = ['get', 'set'].flatMap((way) =>
  ['Date', 'Day', 'FullYear', 'Hours', 'Minutes', 'Month'].map((part) => way + part),
)
const WRITES = ['toString', 'toDateString', 'toTimeString']
const LOCALES = ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString']

const clock = globalThis as { deviceClock?: { isLookedAt: boolean } }
const watch = (clock.deviceClock ??= watchDates({ isLookedAt: false }))
watch.isLookedAt = false

afterAll(() => {
  if (watch.isLookedAt) appendFileSync(process.env.HEHE_CLOCK_NOTES!, `${expect.getState().testPath}\n`)
})

function watchDates(found: { isLookedAt: boolean }) {
  const methods = Date.prototype as unknown as Record<string, (...given: any[]) => unknown>
  for (const name of ['getTimezoneOffset', ...LOOKS, ...WRITES, ...LOCALES]) {
    const method = methods[name]
    // The combined names include setDay, which Date does not have.
    if (!method) continue
    methods[name] = function (...given) {
      // A locale method that is given a zone does not depend on the device.
      if (!(LOCALES.includes(name) && given[1]?.timeZone)) found.isLookedAt = true
      return method.apply(this, given)
    }
  }
  globalThis.Date = new Proxy(Date, {
    construct(target, given, newTarget) {
      // Several arguments are parts of local time, as in new Date(2024, 0, 31).
      if (given.length > 1 || isWithoutZone(given[0])) found.isLookedAt = true
      return Reflect.construct(target, given, newTarget)
    },
  })
  return found
}

/**
 * '2024-01-31T08:00' counts, as it is read in local time. With Z or +08:00 at its end it does not,
 * nor does '2024-01-31', which is read as UTC.
 */
const isWithoutZone = (given: unknown) =>
  typeof given === 'string' && /\d\D+\d+:\d/.test(given) && !/Z$|GMT|[+-]\d\d:?\d\d$/.test(given)
