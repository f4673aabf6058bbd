/*
 * Opens a settings page whose first load fails, closes it and opens it again, to show that the
 * failure is not kept for good.
 */
import { expect, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { mountInConsole } from '../test-console'
import { settingsPage } from './settings-page'

test('a page that could not be loaded is asked for again with the next opening', async () => {
  vi.stubGlobal('navigator', { ...navigator, onLine: false })
  for (const way of ['warn', 'error'] as const) vi.spyOn(console, way).mockReturnValue()
  // The first call rejects and later ones resolve, with an object tagged like an imported module.
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ default: () => h('p', '短信服务网关'), [Symbol.toStringTag]: 'Module' })
  const Page = settingsPage(load)
  const isOpen = ref(true)
  const view = mountInConsole(() => (isOpen.value ? h(Page) : undefined))
  await vi.waitFor(() => expect(view.text()).toContain('系统设置加载失败，请检查网络后重新打开。'))

  // Closing unmounts the page; the same `Page` is then mounted anew and has to call `load` again.
  isOpen.value = false
  await view.vm.$nextTick()
  isOpen.value = true
  await vi.waitFor(() => expect(view.text()).toContain('短信服务网关'))
  view.unmount()
  vi.unstubAllGlobals()
})
