import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { ref, watch } from 'vue'
import { live, tellChange } from './live'

test('a reading follows the ledger: once for many changes, and not at all for an equal answer', async () => {
  let held = { records: [1] }
  const read = vi.fn(() => structuredClone(held))
  const shown = live(read)
  const drawn = vi.fn()
  watch(shown, drawn)

  held = { records: [1, 2] }
  tellChange()
  tellChange()
  await flushPromises()
  expect(shown.value).toEqual({ records: [1, 2] })
  expect(read).toHaveBeenCalledTimes(2)
  expect(drawn).toHaveBeenCalledTimes(1)

  tellChange()
  await flushPromises()
  expect(read).toHaveBeenCalledTimes(3)
  expect(drawn).toHaveBeenCalledTimes(1)
})

test('a reading follows what the person chose, and rests while nobody looks', async () => {
  const month = ref('2027-01')
  const read = vi.fn(() => `records of ${month.value}`)
  const shown = live(read)
  tellChange()
  await flushPromises()
  expect(read).not.toHaveBeenCalled()
  expect(shown.value).toBe('records of 2027-01')
  month.value = '2027-02'
  expect(shown.value).toBe('records of 2027-02')
})
