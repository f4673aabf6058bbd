/*
 * Drives the dialog component through the functions that open it and checks focus, keys, the
 * submit button and the message lines. The component and the tests share the globalDialog state,
 * so an answer given in the markup settles the promise a test holds. Because that state survives
 * unmounting, a test closes what it opened before it ends.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { globalDialog, showAppAlert, showAppConfirm, showAppPrompt } from './dialogs'
import GlobalDialog from './GlobalDialog.vue'

let dialog: VueWrapper
let opener: HTMLButtonElement

beforeEach(() => {
  // Something must hold the focus before a dialog opens, or there would be nothing to give it back
  // to.
  opener = document.body.appendChild(document.createElement('button'))
  opener.focus()
  dialog = mount(GlobalDialog, { attachTo: document.body, global: { stubs: { transition: true } } })
})

afterEach(() => {
  dialog.unmount()
  opener.remove()
})

/**
 * One tick renders the change. useDialogFocus waits for another of its own before it moves the
 * focus.
 */
const shown = async () => {
  await nextTick()
  await nextTick()
}
/**
 * Sent from the focused element and bubbling up, as a real key press would be, so it reaches
 * listeners on the document.
 */
const press = (key: string) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  )

test('a prompt takes the focus with its text selected; Escape cancels and gives the focus back', async () => {
  const typed = showAppPrompt('改名', '', '', '旧名字')
  await shown()
  const input = dialog.get('input').element
  expect(document.activeElement).toBe(input)
  // The old name has three characters, so a selection from 0 to 3 covers all of it.
  expect([input.selectionStart, input.selectionEnd]).toEqual([0, 3])
  press('Escape')
  expect(await typed).toBeNull()
  await shown()
  expect(document.activeElement).toBe(opener)
})

test('a prompt with nothing but spaces cannot be confirmed', async () => {
  const typed = showAppPrompt('新标签')
  await shown()
  await dialog.get('input').setValue('  ')
  expect(dialog.get('[type=submit]').attributes()).toHaveProperty('disabled')
  // Submitting the form directly goes past the disabled button and reaches the check in
  // confirmDialog, which ignores text that is empty once trimmed.
  await dialog.get('form').trigger('submit')
  expect(globalDialog.visible).toBe(true)
  await dialog.get('input').setValue(' 聚餐 ')
  await dialog.get('form').trigger('submit')
  expect(await typed).toBe('聚餐')
})

test('a prompt that takes over from an alert takes the focus too', async () => {
  void showAppAlert('已保存')
  await shown()
  expect(document.activeElement).toBe(dialog.get('[type=submit]').element)
  void showAppPrompt('新标签')
  await shown()
  expect(document.activeElement).toBe(dialog.get('input').element)
  press('Escape')
})

test('what destroys is red, and every line of the message stands by itself', async () => {
  const answer = showAppConfirm('第一行\n第二行。第三句。', '删除记账流水', '🗑️', '确认删除')
  await shown()
  expect(dialog.get('[type=submit]').classes()).toContain('danger-button')
  // Only the line break divides the message. The full stop inside the second line does not start a
  // third span.
  expect(dialog.findAll('p > span').map((line) => line.text())).toEqual(['第一行', '第二行。第三句。'])
  press('Escape')
  expect(await answer).toBe(false)
})
