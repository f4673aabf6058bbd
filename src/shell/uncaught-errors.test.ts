import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { Failure } from '@/base/failure'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { speakOfError } from './uncaught-errors'

const log = vi.spyOn(console, 'error').mockReturnValue()
beforeEach(() => void log.mockClear())
afterEach(cancelDialog)

const openPage = (press: () => unknown) =>
  mount(
    {
      data: () => ({ broken: false }),
      methods: { press },
      template: '<button @click="press">{{ broken && missing.name }}</button>',
    },
    { global: { config: { errorHandler: speakOfError, warnHandler: () => {} } } },
  )

const bug = new TypeError('row is undefined')

test.each([
  [
    'at once',
    () => {
      throw new Failure('余额不足')
    },
    '余额不足',
  ],
  [
    'after a wait',
    async () => {
      throw new Failure('余额不足')
    },
    '余额不足',
  ],
  [
    'in words of its own',
    () => {
      throw bug
    },
    '网络或服务异常，请稍后重试',
  ],
])('who presses and fails %s is told', async (_when, press, sentence) => {
  await openPage(press).get('button').trigger('click')
  await vi.waitFor(() => expect(globalDialog).toMatchObject({ visible: true, message: sentence }))
})

test('what cannot be drawn goes to the log, and nobody is bothered', async () => {
  const page = openPage(() => {})
  await page.setData({ broken: true })
  await nextTick()
  expect(log).toHaveBeenCalledOnce()
  expect(globalDialog.visible).toBe(false)
})
