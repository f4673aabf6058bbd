import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { open, selectTab, show } from './navigation'
import { defineLayer, defineTab } from './screen-row'

const loadLogin = () => import('./login/AuthModal.vue')
const loadKeypad = () => import('@/record/keypad/KeypadModal.vue')

const Note = defineComponent({
  props: { modelValue: Boolean, text: { type: String, required: true } },
  emits: ['update:modelValue', 'kept'],
  setup: (props, { emit }) => {
    const typed = ref(0)
    return () =>
      props.modelValue &&
      h('button', { onClick: () => emit('kept', ++typed.value) }, `${props.text}${typed.value}`)
  },
})

// The type check runs this test, and fails where a mistake is no longer refused.
test('the compiler refuses what a screen does not have', () => {
  defineLayer(loadLogin, { props: { canClose: ref(true) } })
  defineLayer(loadKeypad, { on: { saved: ({ id }) => id } })
  // @ts-expect-error -- the event is called `saved`
  defineLayer(loadKeypad, { on: { save: () => {} } })
  // @ts-expect-error -- the property is called `initialDate`
  defineLayer(loadKeypad, { props: { initialDay: '' } })
  // @ts-expect-error -- the property is a day
  defineLayer(loadKeypad, { props: { initialDate: ref(20270101) } })
  // @ts-expect-error -- a tab is a row alike: the property is called `text`
  defineTab(Note, { props: { texts: '' } })
  // @ts-expect-error -- there is no such screen
  open.budgte = true
  // @ts-expect-error -- a report is about a month or a year
  show('billReport', { yearMonth: '2027-01', mode: 'WEEK' })
  // @ts-expect-error -- an account's page has to know which one
  show('account')
  // @ts-expect-error -- the budget page is no tab
  selectTab('budget')
})

test('a row gives its screen what it needs and hears it; each opening begins anew', async () => {
  const text = ref('一')
  const kept = vi.fn()
  const load = vi.fn(async () => ({ default: Note, [Symbol.toStringTag]: 'Module' }))
  const Page = defineComponent({
    props: { shown: Boolean },
    setup: () => defineLayer(load, { props: { text }, on: { kept } }),
    template: '<component :is="screen" :model-value="shown" v-bind="props" v-on="on" />',
  })
  const page = mount(Page)
  await nextTick()
  expect(load).not.toHaveBeenCalled()

  await page.setProps({ shown: true })
  await vi.waitFor(() => page.get('button'))
  await page.get('button').trigger('click')
  expect(kept).toHaveBeenCalledWith(1)
  text.value = '二'
  await nextTick()
  expect(page.text()).toBe('二1')

  await page.setProps({ shown: false })
  expect(page.text()).toBe('')
  await page.setProps({ shown: true })
  expect(page.text()).toBe('二0')
  expect(load).toHaveBeenCalledOnce()
})
