/*
 * Types into FigureInput through a small parent with v-model and compares two things: the value
 * that the parent receives and the text that stays in the field. The sign belongs to the value and
 * the button, while the field shows the amount without it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { ref } from 'vue'
import FigureInput from './FigureInput.vue'

function open(first: string | number, asNumber = false) {
  const amount = ref(first)
  const field = mount({
    components: { FigureInput },
    setup: () => ({ amount }),
    template: `<FigureInput ${asNumber ? 'v-model.number' : 'v-model'}="amount" signed />`,
  })
  const input = field.get('input')
  return { amount, input, turnSign: () => field.get('button').trigger('click') }
}

test('an amount may be typed as it is shown, and is given plain', async () => {
  const { amount, input } = open('')
  await input.setValue('12,500.50')
  expect([amount.value, input.element.value]).toEqual(['12500.50', '12,500.50'])
  // A change from the parent reaches the field only with the next rendering, hence the polling.
  amount.value = '300'
  await expect.poll(() => input.element.value).toBe('300')
})

test('the sign is turned with a tap, and stays when another amount is typed over the first', async () => {
  const { amount, input, turnSign } = open('-80.00')
  expect(input.element.value).toBe('80.00')
  await input.setValue('60')
  expect(amount.value).toBe('-60')
  await turnSign()
  expect(amount.value).toBe('60')
  // A typed minus sets the sign, then leaves the text: the value is -1000, the field 1,000.
  await input.setValue('-1,000')
  expect([amount.value, input.element.value]).toEqual(['-1000', '1,000'])
})

test('as a number it can be typed with a point, and half an amount is none', async () => {
  const { amount, input } = open(8, true)
  // The point must stay in the text though the number is 12, or nobody could go on to 12.5.
  await input.setValue('12.')
  expect([amount.value, input.element.value]).toEqual([12, '12.'])
  await input.setValue('12,5')
  expect([amount.value, input.element.value]).toEqual(['', '12,5'])
})
