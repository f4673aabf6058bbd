import { mount } from '@vue/test-utils'
import { h, type Component } from 'vue'
import * as layers from './layers'
import { details, open, openings, type LayerKey } from './navigation'

const rows = { ...layers }

/** A screen as the application shows it: `show` opens it, and it closes by itself. */
export async function mountLayer(key: LayerKey) {
  const { screen } = rows[key]
  await screen.prepare()
  const draw = () =>
    h(screen as Component, {
      ...details[key],
      key: openings[key],
      modelValue: open[key],
      'onUpdate:modelValue': (isOpen: boolean) => (open[key] = isOpen),
    })
  return mount(draw, { attachTo: document.body })
}
