import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { useShownPeriod } from './use-shown-period'

test.each([
  ['at the present month finds the new one', '2027-12', '2028-01'],
  ['at an earlier month finds that one', '2027-03', '2027-03'],
])('who left a screen %s', async (_, left, found) => {
  const isOpen = ref(true)
  let present = '2027-12'
  const month = useShownPeriod(
    () => present,
    () => isOpen.value,
  )
  month.value = left
  isOpen.value = false
  await nextTick()

  present = '2028-01'
  isOpen.value = true
  await nextTick()
  expect(month.value).toBe(found)
})
