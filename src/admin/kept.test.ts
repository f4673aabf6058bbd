import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, ref, type Ref } from 'vue'
import { mount, type VueWrapper } from '@vue/test-utils'
import { emptyDevice, signInHere } from '@/link/test-household'
import { kept, provideKept } from './kept'

const useDraft = kept(() => ref(''))

let draft: Ref<string>
const Page = defineComponent(() => {
  draft = useDraft()
  return () => h('p')
})
let view: VueWrapper<any>

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  view = mount(
    defineComponent({
      props: { open: { type: Boolean, default: true } },
      setup(props) {
        provideKept()
        return () => (props.open ? h(Page) : h('p'))
      },
    }),
  )
})
afterEach(() => view.unmount())

test.each([
  ['lin', 'half a sentence'],
  ['wang', ''],
])(
  'what is half written when a login ends waits for the same operator only: %s finds "%s"',
  async (next, found) => {
    draft.value = 'half a sentence'
    await view.setProps({ open: false })
    await signInHere({ userId: next, token: 'another' })
    await view.setProps({ open: true })
    expect(draft.value).toBe(found)
  },
)
