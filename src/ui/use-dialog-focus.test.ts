import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import SheetFrame from './SheetFrame.vue'

const Page = defineComponent({
  components: { SheetFrame },
  data: () => ({ lower: false, upper: false }),
  template: `
    <button id="opener" @click="lower = true">打开</button>
    <SheetFrame v-model="lower" label="下层"><button id="first">一</button><button id="last">二</button></SheetFrame>
    <SheetFrame v-model="upper" label="上层"><button id="only">三</button></SheetFrame>`,
})

let page: VueWrapper<InstanceType<typeof Page>>
const focused = () => document.activeElement?.id || document.activeElement?.getAttribute('aria-label')
const focus = (id: string) => document.getElementById(id)?.focus()

async function press(key: string, options: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options })
  document.activeElement?.dispatchEvent(event)
  await nextTick()
  await nextTick()
}

async function show(layers: { lower?: boolean; upper?: boolean }) {
  await page.setData(layers)
  await nextTick()
}

beforeEach(() => {
  page = mount(Page, { attachTo: document.body, global: { stubs: { transition: false } } })
  focus('opener')
})
afterEach(() => page.unmount())

test('a sheet takes the focus, keeps Tab inside and gives the focus back', async () => {
  await show({ lower: true })
  expect(focused()).toBe('下层')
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
  await press('Escape', { isComposing: true })
  expect(page.vm.upper).toBe(true)
  await press('Escape')
  expect([page.vm.lower, page.vm.upper]).toEqual([true, false])
  expect(focused()).toBe('last')
  await press('Escape')
  expect(page.vm.lower).toBe(false)
})
