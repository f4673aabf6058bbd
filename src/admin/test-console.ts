import { mount } from '@vue/test-utils'
import { defineComponent, h, type Component } from 'vue'
import { provideKept, provideShared } from './kept'

/** Draws a part of the console as its view does, with all that it keeps for its pages. */
export const mountInConsole = (part: Component) =>
  mount(
    defineComponent(() => {
      provideKept()
      provideShared()
      return () => h(part)
    }),
    { attachTo: document.body },
  )
