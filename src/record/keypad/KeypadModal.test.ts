import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { createTransaction } from '@/link/records/entries'
import KeypadModal from './KeypadModal.vue'

vi.mock('@/link/records/entries', () => ({ createTransaction: vi.fn() }))

let keypad: VueWrapper

beforeEach(async () => {
  keypad = mount(KeypadModal, {
    props: { modelValue: false },
    attachTo: document.body,
  })
  await keypad.setProps({ modelValue: true })
  await flushPromises()
})
afterEach(() => keypad.unmount())

const amount = () => keypad.get('output').text().replaceAll(/\s/g, '')

async function press(...keys: string[]) {
  for (const key of keys) {
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
    )
  }
  await flushPromises()
}

test('the keys of a keyboard do what the keys on the screen do', async () => {
  vi.mocked(createTransaction).mockResolvedValue({ id: 'new' } as TransactionRow)
  await press('1', '2', '.', '5', '+', '3', 'Backspace', '4', 'x')
  expect(amount()).toBe('¥12.5+4')
  await press('Enter')
  expect(amount()).toBe('¥16.50')
  await press('Enter')
  expect(keypad.emitted('saved')).toEqual([[{ id: 'new' }]])
  expect(keypad.emitted('update:modelValue')).toEqual([[false]])
})

test('while notes are written, the keyboard belongs to them', async () => {
  keypad.get<HTMLInputElement>('input').element.focus()
  await press('7', 'Escape')
  expect(amount()).toBe('¥0.00')
  expect(keypad.emitted('update:modelValue')).toBeUndefined()
  await press('7', 'Escape')
  expect(amount()).toBe('¥7')
  expect(keypad.emitted('update:modelValue')).toEqual([[false]])
})

test('Escape leaves the tags before it leaves the record', async () => {
  await keypad.get('[title="展开该类别下的推荐标签"]').trigger('click')
  await press('Escape')
  expect(keypad.find('[aria-label="标签"]').exists()).toBe(false)
  expect(keypad.emitted('update:modelValue')).toBeUndefined()
})

test('a sheet closed from outside opens fresh, also while a record is still being saved', async () => {
  let finish!: (record: TransactionRow) => void
  vi.mocked(createTransaction).mockReturnValue(new Promise((resolve) => (finish = resolve)))
  await press('5', 'Enter')
  await keypad.get('[title="点击切换扣款账户"]').trigger('click')
  await keypad.setProps({ modelValue: false })
  await keypad.setProps({ modelValue: true })
  await flushPromises()
  expect(amount()).toBe('¥0.00')
  expect(keypad.find('[aria-label="选择扣款账户"]').exists()).toBe(false)
  finish({ id: 'new' } as TransactionRow)
  await flushPromises()
  expect(keypad.emitted('saved')).toHaveLength(1)
  expect(keypad.emitted('update:modelValue')).toBeUndefined()
})
