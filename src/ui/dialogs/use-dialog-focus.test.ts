/*
 * Checks where the focus goes as sheets open, stack up and close, and which of them answers to the
 * keyboard. A small page holds an opener button and two sheets, whose state is set directly. Keys
 * are sent to whatever has the focus and travel up to the document, where the dialogs listen. The
 * helpers then wait for the update and for the focus that follows it.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { appLocked } from '@/platform/app-lock'
import SheetFrame from '../frames/SheetFrame.vue'
import { countOpenDialogs, pressEscape } from './use-dialog-focus'

const Page = defineComponent({
  components: { SheetFrame },
  // `needed` removes the button with the id "first" from the lower sheet, so that a former holder
  // of the focus can vanish.
  data: () => ({ lower: false, upper: false, needed: true }),
  template: `
    <button id="opener" @click="lower = true">打开</button>
    <SheetFrame v-model="lower" label="下层"><button v-if="needed" id="first">一</button><button id="last">二</button></SheetFrame>
    <SheetFrame v-model="upper" label="上层"><button id="only">三</button></SheetFrame>`,
})

let page: VueWrapper<InstanceType<typeof Page>>
/**
 * A sheet's own panel has no id here, so its label tells that the dialog itself has the focus.
 */
const focused = () => document.activeElement?.id || document.activeElement?.getAttribute('aria-label')
const focus = (id: string) => document.getElementById(id)?.focus()

async function press(key: string, options: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options })
  document.activeElement?.dispatchEvent(event)
  await nextTick()
  await nextTick()
}

async function show(layers: { lower?: boolean; upper?: boolean; needed?: boolean }) {
  await page.setData(layers)
  await nextTick()
}

beforeEach(() => {
  page = mount(Page, { attachTo: document.body, global: { stubs: { transition: false } } })
  focus('opener')
})
afterEach(() => {
  page.unmount()
  // The lock is shared by the whole module. Left on, it would keep later sheets from taking the
  // focus.
  appLocked.value = false
})

test('a sheet takes the focus, keeps Tab inside and gives the focus back', async () => {
  await show({ lower: true })
  expect(focused()).toBe('下层')
  // The panel itself has the focus, not a control in it, so Shift+Tab goes straight to the last
  // control.
  await press('Tab', { shiftKey: true })
  expect(focused()).toBe('last')
  await press('Tab')
  expect(focused()).toBe('first')
  await press('Escape')
  expect(focused()).toBe('opener')
})

test('one Escape closes the topmost sheet only', async () => {
  await show({ lower: true })
  focus('last')
  await show({ upper: true })
  // While an input method is composing, Escape belongs to it, and no sheet may close.
  await press('Escape', { isComposing: true })
  // Safari's way to say the same.
  await press('Escape', { keyCode: 229 })
  expect(page.vm.upper).toBe(true)
  await press('Escape')
  // Both sheets listen on the document. The lower one stays open because it is not on top, and a
  // press already handled is marked as prevented.
  expect([page.vm.lower, page.vm.upper]).toEqual([true, false])
  expect(focused()).toBe('last')
  await press('Escape')
  expect(page.vm.lower).toBe(false)
})

test('when the button that opened a sheet is gone, the focus goes to the sheet below', async () => {
  await show({ lower: true })
  focus('first')
  await show({ upper: true })
  // The button is gone from the document when the upper sheet closes, so giveFocusBack falls back
  // to the topmost panel that is left.
  await show({ upper: false, needed: false })
  expect(focused()).toBe('下层')
})

test('a back button closes one sheet after the other', async () => {
  await show({ lower: true })
  await show({ upper: true })
  focus('only')
  for (const left of [1, 0]) {
    // pressEscape moves the focus to the topmost panel and sends the key from there, so it works
    // wherever the focus was.
    pressEscape()
    await nextTick()
    expect(countOpenDialogs()).toBe(left)
  }
  expect(focused()).toBe('opener')
})

test('a sheet that opens behind the app lock leaves the keyboard to it', async () => {
  appLocked.value = true
  await show({ lower: true })
  // The sheet does open, but behind the lock it does not count as on top, and so leaves the focus
  // alone.
  expect(focused()).toBe('opener')
  // Built by hand, because the test needs the event afterwards to see that nobody prevented its
  // default.
  const tab = new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(tab)
  await press('Escape')
  expect([tab.defaultPrevented, page.vm.lower]).toEqual([false, true])
})
