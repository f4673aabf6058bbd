import { beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '@/link/test-household'
import { cancelDialog, globalDialog } from './dialogs/dialogs'
import { usePreferences } from './use-preferences'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('what the server refuses is taken back, and the person reads why, also after leaving', async () => {
  const answer = later<Response>()
  answerRequests({ 'GET /api/preferences': {}, 'PUT /api/preferences': () => answer.promise })
  const screen = effectScope()
  const { preferences, change } = screen.run(usePreferences)!
  const changed = change({ month_start_day: 15 })
  expect(preferences.value.month_start_day).toBe(15)
  answer.settle(refusal(422, { detail: '每月开始于 1 到 28 日' }))
  await changed
  expect(preferences.value.month_start_day).toBeUndefined()
  const told = { visible: true, message: '每月开始于 1 到 28 日' }
  expect(globalDialog).toMatchObject(told)

  cancelDialog()
  screen.stop()
  await change({ month_start_day: 30 })
  expect(globalDialog).toMatchObject(told)
})
