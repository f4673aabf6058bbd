/*
 * Opens dialogs, sheets and pages in different orders and checks that drawing, focus and closing
 * agree on which is on top. Drawing order is worked out from the z-indexes found in the document,
 * independently of the list that open-layers keeps. The focus is read from the active element, and
 * closing goes through pressEscape. A disagreement between these fails at the label where it first
 * shows.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import DialogFrame from '../frames/DialogFrame.vue'
import PageFrame from '../frames/PageFrame.vue'
import SheetFrame from '../frames/SheetFrame.vue'
import { keepPlace } from './open-layers'
import { pressEscape } from './use-dialog-focus'

/** A page whose file may still be on its way. */
const LoadedPage = defineComponent({
  props: { shown: Boolean, loaded: Boolean },
  emits: ['back'],
  setup(props, { emit }) {
    // The place is taken when `shown` turns true, before the page exists. As the first layer it
    // gets 41, and one opened meanwhile gets 42, so a page that loads afterwards still comes up
    // beneath it.
    const { zIndex } = keepPlace(() => props.shown)
    const page = () => h(PageFrame, { title: '迟到', onBack: () => emit('back') })
    return () => h('div', { style: { zIndex: zIndex.value } }, props.shown && props.loaded ? page() : [])
  },
})

const Screen = defineComponent({
  components: { DialogFrame, LoadedPage, PageFrame, SheetFrame },
  data: () => ({ sheet: false, budget: false, form: false, late: false, loaded: false, question: false }),
  template: `
    <DialogFrame v-model="question" insists aria-label="确认" />
    <SheetFrame v-model="sheet" label="记一笔" />
    <LoadedPage :shown="late" :loaded="loaded" @back="late = false" />
    <PageFrame v-if="budget" title="预算" @back="budget = false"><SheetFrame v-model="form" label="设置预算" /></PageFrame>`,
})

let screen: VueWrapper<InstanceType<typeof Screen>>
beforeEach(() => {
  screen = mount(Screen, { attachTo: document.body })
})
afterEach(() => screen.unmount())

async function settle() {
  await nextTick()
  await nextTick()
}

/** The z-indexes around a dialog, from the outside: that is how the browser decides what it draws on top. */
function placeOf(dialog: Element) {
  const place: number[] = []
  for (
    let element: Element | null = dialog;
    element instanceof HTMLElement;
    element = element.parentElement
  ) {
    // Going upwards meets the innermost element first, so putting each value in front leaves the
    // outermost first.
    if (element.style.zIndex) place.unshift(Number(element.style.zIndex))
  }
  return place
}

function isDrawnOver(one: number[], other: number[]) {
  // The outermost difference decides. [42] lies over [41, 42], because 42 beats 41 at the first
  // step. [41, 42] lies over [41], where the missing value counts as -1, while [41] against [41,
  // 42] finds no difference and gives false.
  const at = one.findIndex((zIndex, depth) => zIndex !== other[depth])
  return at >= 0 && one[at]! > (other[at] ?? -1)
}

function drawnOnTop() {
  const dialogs = [...document.querySelectorAll('[role=dialog]')].map((dialog) => ({
    label: dialog.getAttribute('aria-label'),
    place: placeOf(dialog),
  }))
  // A dialog has to lie over every other one, so a tie leaves nobody on top and the result is an
  // empty string, the same as with no dialog open.
  const onTop = dialogs.filter(({ place }) =>
    dialogs.every((other) => other.place === place || isDrawnOver(place, other.place)),
  )
  return onTop.map(({ label }) => label).join()
}

test.each([
  ['a keypad over a page', ['budget', 'sheet'], ['记一笔', '预算']],
  ['a page over a keypad', ['sheet', 'budget'], ['预算', '记一笔']],
  ['a keypad over a form of a page', ['budget', 'form', 'sheet'], ['记一笔', '设置预算', '预算']],
  ['a form that a covered page opens', ['budget', 'sheet', 'form'], ['记一笔', '设置预算', '预算']],
  ['a page that comes late', ['late', 'sheet', 'loaded'], ['记一笔', '迟到']],
  ['a page that comes late and alone', ['late', 'loaded', 'sheet'], ['记一笔', '迟到']],
  ['a question, whatever opens later', ['budget', 'question', 'sheet'], ['确认', '记一笔', '预算']],
])('%s: what is on top has the focus and closes first', async (_what, opened, closed) => {
  // One at a time, since the order of opening is what is being tested; setting all at once would
  // open them in a single update. The form opened last by a covered page still goes below the
  // keypad, as it is placed right after its own page.
  for (const name of opened) {
    await screen.setData({ [name]: true })
    await settle()
  }
  for (const label of closed) {
    expect(drawnOnTop()).toBe(label)
    expect(document.activeElement?.getAttribute('aria-label')).toBe(label)
    pressEscape()
    await settle()
  }
  expect(drawnOnTop()).toBe('')
})
