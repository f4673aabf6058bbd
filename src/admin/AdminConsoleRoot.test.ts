import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { answerRequests, emptyDevice } from '@/link/test-household'
import { announce } from '@/platform/events'
import { putOnTop, takeAway } from '@/ui/dialogs/open-layers'
import AdminConsoleRoot from './AdminConsoleRoot.vue'

test('a closed entrance takes the place of the console, but not of what somebody writes', () => {
  emptyDevice()
  answerRequests({})
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  const page = mount(AdminConsoleRoot)
  const form = { panel: ref(null), zIndex: ref(0) }
  putOnTop(form)
  announce('admin:entrance-closed')
  expect(reload).not.toHaveBeenCalled()
  takeAway(form)
  announce('admin:entrance-closed')
  expect(reload).toHaveBeenCalledOnce()
  page.unmount()
})
