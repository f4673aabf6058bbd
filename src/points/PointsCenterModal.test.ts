/*
 * Mounts the points window against a server whose two answers can be switched on and off
 * separately. It goes through both halves: the calendar known without the balance, then the
 * balance known without the calendar. Unknown points must show as a dash and must stop a make-up,
 * not pass for zero.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { monthAfter, monthOf } from '@/ledger/dates'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import { globalDialog } from '@/ui/dialogs/dialogs'
import PointsCenterModal from './PointsCenterModal.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('nobody is told that they have 0 points before the server has answered', async () => {
  const figures = { continuous_punch_days: 3, makeup_card_count: 0 }
  const center = { points: 600, ...figures, has_punched_today: false, exchange_catalog: [], tasks: [] }
  // The routes look in here at each request, so setting or clearing a member changes the next
  // answer; an absent one is refused with 503.
  const answers: Record<string, unknown> = {}
  answerRequests({
    'GET /api/points/center': () => answers.center ?? refusal(503),
    'GET /api/points/calendar': () => answers.calendar ?? refusal(503),
  })
  const page = mount(PointsCenterModal)
  const press = (name: string) =>
    page
      .findAll('button')
      .find((button) =>
        [button.text(), button.attributes('aria-label')].some((text) => text?.includes(name)),
      )!
      .trigger('click')
  await until(() => page.find('[role=alert]').exists())
  expect(page.text()).toContain('当前可用积分 —')

  answers.calendar = { data: { punched_dates: [], total_punched_in_month: 0, ...figures } }
  await press('重新读取')
  await press('上一月')
  // The fifth of last month is past on whatever day the test runs, and with no check-ins listed it
  // counts as missed.
  const missed = `${monthAfter(monthOf(formatLocalDate()), -1)}-05`
  await until(() => page.html().includes(`${missed} 可补签`))
  await press(missed)
  expect(globalDialog).toMatchObject({ visible: true, title: '补签提示' })
  expect(globalDialog.message).toContain('还没有读到您的积分')

  answers.center = { data: center }
  // Now the calendar is refused instead, and reading again must still bring the balance.
  answers.calendar = undefined
  await press('上一月')
  await until(() => page.find('[role=alert]').exists())
  await press('重新读取')
  await until(() => page.text().includes('当前可用积分 600'))
})
