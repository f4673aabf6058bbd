/*
 * Checks how stored settings and the count are read back, then drives the mounted settings page
 * with a mocked Android bridge. The page test is one long run: each step builds on the switches
 * and keywords left by the one before.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { autoRecordCountKey, getAutoRecordCount } from './auto-record-count'
import { DEFAULT_AUTOMATION_SETTINGS, loadAutoTrackingSettings } from './capture-settings'
import AutoTrackingModal from './AutoTrackingModal.vue'

const KEY = 'cq_auto_tracking_settings'

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  globalDialog.visible = false
})

afterEach(() => {
  delete window.AndroidBridge
  vi.unstubAllGlobals()
})

// Stored fields replace the defaults as a whole: an empty keyword list stays empty and is not
// filled up from the default one.
test.each([
  [null, {}],
  ['no json', {}],
  ['{"mode":"pill"}', { mode: 'pill' }],
  ['{"blacklist_keywords":[]}', { blacklist_keywords: [] }],
])('settings stored as %s', (stored, changes) => {
  if (stored) localStorage.setItem(KEY, stored)
  expect(loadAutoTrackingSettings()).toEqual({ ...DEFAULT_AUTOMATION_SETTINGS, ...changes })
})

// The minus is raised to 0, a word gives NaN and falls back to 0, and parsing stops at the dot of
// 7.9.
test.each([
  ['-3', 0],
  ['many', 0],
  ['7.9', 7],
])('a count of %s', (stored, count) => {
  localStorage.setItem(autoRecordCountKey(), stored)
  expect(getAutoRecordCount()).toBe(count)
})

test('the page shows what is stored, and the shell hears what it filters by', async () => {
  const updateAutomationSettings = vi.fn()
  window.AndroidBridge = { updateAutomationSettings }
  answerRequests({ 'GET /api/v1/automation/stats': { auto_count: 12 } })
  const page = mount(AutoTrackingModal)
  await until(() => page.text().includes('累计节省约 8 分钟'))
  const press = (text: string) =>
    page
      .findAll('button')
      .find((button) => button.text().includes(text))!
      .trigger('click')

  await press('监控支付应用通道')
  const bank = page.get('[role=switch][aria-label=银行卡动账通知]')
  await bank.trigger('click')
  expect(bank.attributes('aria-checked')).toBe('false')
  expect(loadAutoTrackingSettings()).toEqual({ ...DEFAULT_AUTOMATION_SETTINGS, channel_bank: false })
  // The shell gets one string, so the order of the fields counts here too. Mode and keywords are
  // not part of it.
  expect(updateAutomationSettings.mock.lastCall).toEqual([
    '{"master_enabled":true,"engine_accessibility":true,"engine_notification":true,' +
      '"channel_wechat":true,"channel_alipay":true,"channel_bank":false,"min_amount":0.1}',
  ])
  await press('智能过滤与智能匹配规则')
  await press('32 个关键词生效中')
  // Takes the first delete button, so exactly one keyword goes and 32 become 31.
  await page.get('[aria-label=删除]').trigger('click')
  expect(page.text()).toContain('31 个关键词生效中')

  // No sample is promised that would not arrive.
  await page.get('[role=switch][aria-label=屏幕即时识别]').trigger('click')
  await press('系统运行环境与权限诊断')
  await press('星巴克')
  expect(globalDialog.title).toBe('没有生成示例')

  // Payments go on being booked by what is stored.
  updateAutomationSettings.mockClear()
  const device = localStorage
  // Reading still reaches the real storage, and only writing fails, as it does when the storage is
  // full.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => device.getItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  const master = page.get('[role=switch][aria-label=自动采集总开关]')
  await master.trigger('click')
  // The switch shows what is stored, so it stays on after the failed save.
  expect(master.attributes('aria-checked')).toBe('true')
  expect(globalDialog.title).toBe('设置未保存')
  expect(updateAutomationSettings).not.toHaveBeenCalled()
})
