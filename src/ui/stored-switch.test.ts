import { afterEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { storedSwitch } from './stored-switch'

afterEach(() => vi.restoreAllMocks())

test.each([
  ['in figures', false, '0', '1'],
  ['in words', true, 'false', 'true'],
])('a switch is stored %s, as it always was, and whoever shows it follows', (_, inWords, off, on) => {
  const key = `switch ${on}`
  const lamp = storedSwitch(key, { inWords })
  const shown = computed(lamp.isOn)
  expect(shown.value).toBe(true)
  lamp.toggle()
  expect([shown.value, localStorage.getItem(key)]).toEqual([false, off])
  lamp.toggle()
  expect([shown.value, localStorage.getItem(key)]).toEqual([true, on])
})

test('on a full device it stands as it was put until the page is closed', () => {
  const lamp = storedSwitch('full', { atFirst: false })
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  lamp.toggle()
  expect(lamp.isOn()).toBe(true)
  full.mockRestore()
  lamp.toggle()
  expect([lamp.isOn(), localStorage.getItem('full')]).toEqual([false, '0'])
})
