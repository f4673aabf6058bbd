import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { ensureRepositoryReady } from '@/storage/session'
import { listBookRows } from '@/storage/views'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import KeypadModal from './KeypadModal.vue'

let keypad: VueWrapper
let saved: TransactionRow[]

beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  answerRequests({})
  await signInHere()
  saved = []
  await open()
})
afterEach(() => {
  vi.useRealTimers()
  if (isOpen()) keypad.unmount()
})

async function open() {
  keypad = mount(KeypadModal, {
    props: {
      modelValue: true,
      'onUpdate:modelValue': () => keypad.unmount(),
      onSaved: (record) => void saved.push(record),
    },
    attachTo: document.body,
  })
  await flushPromises()
}

const isOpen = () => document.querySelector('[aria-label=记一笔]') !== null
const amount = () => keypad.get('output').text().replaceAll(/\s/g, '')
const button = (text: string) => keypad.findAll('button').find((one) => one.text() === text)!.element
/** Two of them can bear the same millisecond, so their order is by amount. */
const booked = () =>
  listBookRows()
    .map((row) => Number(row.amount))
    .sort((a, b) => a - b)

async function press(...keys: string[]) {
  for (const key of keys) {
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
    )
  }
  await flushPromises()
}

test('the keys of a keyboard do what the keys on the screen do', async () => {
  await press('1', '2', '.', '5', '+', '3', 'Backspace', '4', 'x')
  expect(amount()).toBe('¥12.5+4')
  await press('Enter')
  expect(amount()).toBe('¥16.50')
  await press('Enter')
  await until(() => !isOpen())
  expect(saved).toMatchObject([{ amount: 16.5 }])
})

test('who forgets the amount hears of it', async () => {
  await press('Enter')
  expect(amount()).toContain('请输入金额')
  await press('7')
  expect(amount()).toBe('¥7')
})

test('on a keypad that was left open over midnight, today is the new day', async () => {
  vi.setSystemTime(new Date(2027, 11, 31, 23, 59))
  keypad.unmount()
  await open()
  vi.setSystemTime(new Date(2028, 0, 1, 0, 1))
  await press('7')
  expect(keypad.get('[title=选择记账日期]').text()).toBe('今天')
  await press('Enter')
  await until(() => !isOpen())
  expect(saved).toMatchObject([{ trans_date: '2028-01-01', trans_time: '00:01:00' }])
})

test('while notes are written, the keyboard belongs to them', async () => {
  keypad.get<HTMLInputElement>('input').element.focus()
  await press('7', 'Escape')
  expect(amount()).toBe('¥0.00')
  await press('7')
  expect(amount()).toBe('¥7')
  await press('Escape')
  expect(isOpen()).toBe(false)
})

test('the keys that end a Chinese word stay with the notes, also as Safari tells of them', async () => {
  await press('3', '0')
  const notes = keypad.get<HTMLInputElement>('input').element
  notes.focus()
  for (const key of ['Enter', 'Escape']) {
    notes.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode: 229, bubbles: true, cancelable: true }))
    expect(document.activeElement).toBe(notes)
  }
  await press('Enter', 'Enter')
  await until(() => !isOpen())
  expect(booked()).toEqual([30])
})

test('Escape leaves the tags before it leaves the record', async () => {
  await keypad.get('[title="展开该类别下的推荐标签"]').trigger('click')
  await press('Escape')
  expect(keypad.find('[aria-label="标签"]').exists()).toBe(false)
  expect(isOpen()).toBe(true)
})

test('many presses book one record, also on the sheet as it slides away', async () => {
  await press('5')
  const save = button('完成')
  save.click()
  save.click()
  await until(() => !isOpen())
  save.click()
  await open()
  await press('7', 'Enter')
  await until(() => !isOpen())
  expect(booked()).toEqual([5, 7])
})

test('what is typed while a record is being saved begins the next one, on the same keypad', async () => {
  await press('5', 'Enter', '7')
  expect(amount()).toBe('¥7')
  await until(() => saved.length === 1)
  expect(amount()).toBe('¥7')
  await press('Enter', '8', '9', 'Enter', 'Enter')
  await until(() => saved.length === 3)
  await press('6', 'Enter')
  await until(() => !isOpen())
  expect(booked()).toEqual([5, 6, 7, 89])
})

test('a record that was being saved when the keypad closed is told of, and the next one begins fresh', async () => {
  await press('5', 'Enter')
  keypad.unmount()
  await open()
  expect(amount()).toBe('¥0.00')
  await until(() => saved.length === 1)
  expect(isOpen()).toBe(true)
})

test('on a full device the person reads why nothing was saved, and can try again', async () => {
  await ensureRepositoryReady()
  const write = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('The current transaction exceeded its quota limitations.', 'QuotaExceededError')
  })
  await press('6', '8', 'Enter')
  await until(() => globalDialog.visible)
  write.mockRestore()
  expect(globalDialog.message).toBe('本机存储空间不足，这次没有保存。请清理后重试。')
  expect(amount()).toBe('¥68.00')
  await press('Enter')
  await until(() => !isOpen())
  expect(booked()).toEqual([68])
})

test('a record that could not be saved comes back before the one begun meanwhile', async () => {
  await ensureRepositoryReady()
  const write = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('The current transaction exceeded its quota limitations.', 'QuotaExceededError')
  })
  await press('6', 'Enter', '7')
  await until(() => globalDialog.visible)
  write.mockRestore()
  expect(amount()).toBe('¥6.00')
  await press('Enter')
  await until(() => booked().length === 1)
  await flushPromises()
  expect(amount()).toBe('¥7')
  await press('Enter')
  await until(() => !isOpen())
  expect(booked()).toEqual([6, 7])
})

test('whoever may not add records reads so, and keeps what they have typed', async () => {
  localStorage.setItem('cq_cached_books:u:user-1', '[{"id":"book-1","rights":{"add":false}}]')
  keypad.unmount()
  await open()
  expect(keypad.text()).toContain('没有在这个账本记账的权限')
  await press('5', 'Enter')
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toBe('没有在这个账本记账的权限')
  expect([amount(), booked()]).toEqual(['¥5.00', []])
})
