import { effectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { AndroidBridge } from '@/platform/bridges'
import { connectionText, reasonText, timeText } from './service-texts'
import { readServices } from './services'
import { useServices } from './use-services'

afterEach(() => {
  delete window.AndroidBridge
  vi.useRealTimers()
})

const TOLD = { schema: 1, notification_authorized: true, notification_connected: false }

function shellTells(diagnostics: object | string, bridge: AndroidBridge = {}) {
  const text = typeof diagnostics === 'string' ? diagnostics : JSON.stringify(diagnostics)
  window.AndroidBridge = {
    isAccessibilityServiceEnabled: () => true,
    isNotificationListenerEnabled: () => true,
    getAutomationDiagnostics: () => text,
    ...bridge,
  }
}

test('without a shell only a phone can tell', () => {
  const services = readServices()
  expect(connectionText(services, 'accessibility')).toBe('仅手机可检测')
  expect(timeText(services, 0)).toBe('仅手机可检测')
})

test.each([
  [{ ...TOLD, notification_connected: true }, '已连接'],
  [{ ...TOLD, last_disconnected_at_ms: 5000, last_connected_at_ms: 4000 }, '已断连'],
  [{ ...TOLD, last_disconnected_at_ms: 0 }, '等待连接'],
  [{ ...TOLD, notification_authorized: false, last_disconnected_at_ms: 5000 }, '未授权'],
  [{ ...TOLD, schema: 2 }, '连接状态待确认'],
  ['no json', '连接状态待确认'],
])('the listener after %j', (diagnostics, text) => {
  shellTells(diagnostics)
  const services = readServices()
  expect(connectionText(services, 'notification')).toBe(text)
  expect(connectionText(services, 'accessibility')).toBe('连接状态待确认')
})

test('counts and reasons that make no sense are not shown', () => {
  const reasons = { last_rejection_reason: 7, last_screen_rejection_reason: 'toString' }
  shellTells({
    ...TOLD,
    screen_event_count: -1,
    screen_captured_count: 2.5,
    last_capture_at_ms: 'x',
    ...reasons,
  })
  const services = readServices()
  const { diagnostics } = services
  expect(diagnostics).toMatchObject({ screen_event_count: undefined, screen_captured_count: undefined })
  expect(timeText(services, diagnostics!.last_capture_at_ms)).toBe('暂无记录')
  expect(reasonText(diagnostics!.last_rejection_reason)).toBe('暂无法确认，请核对服务状态与本机待办')
  expect(reasonText(diagnostics!.last_screen_rejection_reason)).toBe('暂无法确认，请核对服务状态与本机待办')
})

const retryNotificationListener = () => true

test('a listener that connects late is heard of, as long as someone looks', () => {
  vi.useFakeTimers()
  shellTells(TOLD, { retryNotificationListener })
  const scope = effectScope()
  const { retry, message, retrying } = scope.run(useServices)!
  retry()
  expect(message.value).toBe('已请求系统重连，当前尚未连接；请稍候刷新或检查系统权限。')
  vi.advanceTimersByTime(1500)
  shellTells({ ...TOLD, notification_connected: true }, { retryNotificationListener })
  expect(retrying.value).toBe(true)
  vi.advanceTimersByTime(500)
  expect(message.value).toBe('已重新检查，通知服务当前已连接。')
  expect(retrying.value).toBe(false)

  shellTells(TOLD, { retryNotificationListener: () => false })
  retry()
  expect(message.value).toBe('未能发出重连请求，请检查通知读取权限或稍后重试。')
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})
