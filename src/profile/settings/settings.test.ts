import { mount, shallowMount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { emptyDevice, signInHere } from '@/link/test-household'
import { open } from '@/shell/navigation'
import { resolveSettingsSection, settingsSectionKeys } from '@/shell/settings-sections'
import UserProfileModal from '../account/UserProfileModal.vue'
import { readType } from './default-type'
import { readReminders, saveReminders } from './reminders'
import { connectionLabel, readAddress } from './server-address'
import ServerAddressDialog from './ServerAddressDialog.vue'
import { findSection } from './settings-rows'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

// The name has to match exactly: capitals or a blank in front lead nowhere.
test.each([
  ['lock', 'security_lock'],
  ['sound_haptic', 'sound_haptic'],
  ['Lock', undefined],
  [' lock', undefined],
  ['settings', undefined],
  [null, undefined],
])('a link to %s leads to %s', (named, section) => expect(resolveSettingsSection(named)).toBe(section))

test('a link through the profile leads on to the lock of the device', () => {
  // A shallow mount leaves out the child components, so it is the profile itself that must open
  // the lock.
  shallowMount(UserProfileModal, { props: { sub: 'pwd' } })
  expect(open.lockSettings).toBe(true)
})

test('every page that links can name has its row', () => {
  expect(findSection('scheduled').screen).toBe('plans')
  // Collects the keys without a row, so a failure names them instead of only saying that one is
  // absent.
  expect(settingsSectionKeys.filter((key) => !findSection(key))).toEqual([])
})

test.each([
  ['income', 'INCOME'],
  ['收入', 'INCOME'],
  ['EXPENSE', 'EXPENSE'],
  ['', 'EXPENSE'],
  [undefined, 'EXPENSE'],
])('%s is the type %s', (stored, type) => expect(readType(stored)).toBe(type))

/**
 * `99:99` is no time of day, so it is passed over even when it is switched on.
 */
const times = (...enabled: boolean[]) =>
  ['99:99', '7:05', '21:00'].map((time, index) => ({ time, enabled: enabled[index]! }))

test('the first time that is switched on and can be rung is the one that the phone rings', () => {
  const scheduleDailyReminder = vi.fn()
  window.AndroidBridge = { scheduleDailyReminder }
  expect(readReminders()).toEqual([{ time: '20:30', enabled: true }])
  // Both later times are on, and `7:05` wins by its place in the list. Next it is off and `21:00`
  // follows; last, only `99:99` is on, which gives `0, 0, false`.
  saveReminders(times(true, true, true))
  saveReminders(times(true, false, true))
  saveReminders(times(true, false, false))
  expect(scheduleDailyReminder.mock.calls).toEqual([
    [7, 5, true],
    [21, 0, true],
    [0, 0, false],
  ])
  expect(readReminders()).toEqual(times(true, false, false))
  // The bridge is global and would make later tests believe they run in the shell.
  delete window.AndroidBridge
})

test('an address is one of a web server', () => {
  expect(readAddress(' https://ledger.example:8008// ')).toBe('https://ledger.example:8008')
  expect(readAddress('  ')).toBe('')
  for (const address of ['javascript:alert(1)', 'ledger.example', 'file:///etc']) {
    expect(() => readAddress(address)).toThrow('https://')
  }
  expect(connectionLabel(undefined, 'http://127.0.0.1:8008')).toBe('本地单机')
  expect(connectionLabel('local-service', '')).toBe('本机服务')
})

test('the page begins anew with another server, at once for whoever leaves the settings', async () => {
  // Only the timeouts are faked, so promises still settle by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  const dialog = mount(ServerAddressDialog, {
    props: { modelValue: true },
    global: { stubs: { teleport: true } },
  })
  const reset = dialog.findAll('button').find((button) => button.text() === '恢复本地单机')!
  await reset.trigger('click')
  // Leaving before the timer has run must reload at once.
  dialog.unmount()
  expect(reload).toHaveBeenCalledOnce()
  vi.runAllTimers()
  // Still one reload: a timer left behind would have made it two.
  expect(reload).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
