import { mount } from '@vue/test-utils'
import { defineComponent, h, type Component } from 'vue'
import { getAdminPrivilegeToken } from '@/link/login/privileges'
import { provideKept, provideShared } from './kept'
import { usePrivacy } from './privacy/use-privacy'

/** Draws a part of the console as its view does, with all that it keeps for its pages. */
export const mountInConsole = (part: Component) =>
  mount(
    defineComponent(() => {
      provideKept()
      provideShared()
      return () => h(Unlocked, () => h(part))
    }),
    { attachTo: document.body },
  )

/** Whoever has a token begins a new quarter of an hour with it, however slow the test is. */
const Unlocked = defineComponent((_, { slots }) => {
  const token = getAdminPrivilegeToken()
  if (token) usePrivacy().unlock(token, 900)
  return () => slots.default?.()
})
