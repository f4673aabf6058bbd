/*
 * Checks what a refresh of the widgets page says and shows, with and without an Android bridge and
 * with and without weather. Each case opens the page in an effect scope, books an expense,
 * refreshes, and reads the dialog and the snapshot.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { createTransaction } from '@/link/records/entries'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { useWidgets } from './use-widgets'

let page: EffectScope

function open() {
  page = effectScope()
  return page.run(() => useWidgets())!
}

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
})
afterEach(() => {
  // Stops the clock's interval, which would otherwise run on into the next test.
  page.stop()
  cancelDialog()
  delete window.AndroidBridge
})

const WEATHER = { success: true, weather_temp: '6°C 多云' }

test.each([
  ['Android, with weather', {}, WEATHER, '全套 10 款桌面小部件数据与实时天气已成功刷新，并广播至桌面！'],
  ['Android, without weather', {}, undefined, '全套 10 款桌面小部件数据已成功刷新，并广播至桌面！'],
  ['a browser', undefined, undefined, '小部件数据已刷新。手机桌面上的小部件需要 Android 应用。'],
])('in %s a refresh tells what was done', async (_where, bridge, weather, message) => {
  // The bridge must be in place before `open`, since `useWidgets` looks for it once, at the start.
  window.AndroidBridge = bridge
  answerRequests({ 'GET /api/v1/weather/current': weather ?? { success: false } })
  const { snapshot, sync } = open()
  // Booked after the page took its first snapshot, so the ¥ 18.00 shows that `sync` reads anew,
  // even when no weather comes.
  await createTransaction({ type: 'EXPENSE', amount: 18, trans_date: formatLocalDate() })
  await sync()
  expect(globalDialog.message).toBe(message)
  expect(snapshot.value).toMatchObject({
    today_expense: '¥ 18.00',
    weather_temp: weather?.weather_temp ?? '',
  })
})
