import { onScopeDispose, ref, shallowRef } from 'vue'
import { androidBridge, askShell } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { isConnected, type Engine } from './service-texts'
import { readServices } from './services'

export type CaptureServices = ReturnType<typeof useServices>

const CONNECTED = '已重新检查，通知服务当前已连接。'
/** The system connects the listener when it likes to. */
const CHECKS_MS = [700, 2000]
const GUARDS_SETTINGS = /xiaomi|redmi|hyperos|miui/i

const APPS = { WECHAT: '微信', ALIPAY: '支付宝' }

/** Some systems keep the switches of the shell's services locked until the person allows them elsewhere. */
const unlockingGuide = (last: string) =>
  `这类系统会保护从安装包安装的应用，权限开关可能是灰色的：
1. 点页面上的「一键解除限制」，进入应用详情页
2. 在右上角菜单里选择「允许受限制的设置」
3. ${last}`

const SETTINGS_PAGES = {
  accessibility: {
    page: 'openAccessibilitySettings',
    title: '无障碍服务开启指引',
    guide: unlockingGuide('返回后，在已下载的服务中开启「禾禾记账」\n现在前往设置吗？'),
    otherwise: '请在手机【系统设置】中搜索【无障碍】，在已下载的应用中找到「禾禾记账」并开启服务。',
  },
  notification: {
    page: 'openNotificationListenerSettings',
    title: '权限跳转指引',
    guide: unlockingGuide('返回后，为「禾禾记账」勾选通知读取权限\n现在前往通知设置吗？'),
    otherwise: '请在手机【系统设置】中搜索【通知使用权】，找到「禾禾记账」并勾选允许。',
  },
} as const

/** The state of the shell's services, as long as someone looks at it, and the ways to mend it. */
export function useServices() {
  const services = shallowRef(readServices())
  const message = ref('')
  const retrying = ref(false)
  const { on, timeout, dispose } = createDisposables()
  onScopeDispose(dispose)

  const read = () => (services.value = readServices())
  const readWhenSeen = () => document.visibilityState !== 'hidden' && read()
  on(window, 'focus', readWhenSeen)
  on(document, 'visibilitychange', readWhenSeen)

  function refresh() {
    const { inShell, diagnostics, failed } = read()
    if (!inShell) message.value = '仅手机可检测，请在 Android 客户端检查服务状态。'
    else if (failed) message.value = '暂时无法读取服务状态，请稍后重试。'
    else if (diagnostics) message.value = '已重新读取实际服务状态；授权与连接状态分别显示。'
    else message.value = '当前客户端暂不能读取连接状态，请使用支持诊断的客户端重试。'
  }

  const isListening = () => isConnected(read(), 'notification')

  function retry() {
    const isAsked = askShell(() => androidBridge()?.retryNotificationListener?.() === true)
    if (isAsked === undefined) message.value = '重连检查未完成，请稍后重试。'
    else if (!isAsked) message.value = '未能发出重连请求，请检查通知读取权限或稍后重试。'
    else if (isListening()) message.value = CONNECTED
    else {
      message.value = '已请求系统重连，当前尚未连接；请稍候刷新或检查系统权限。'
      retrying.value = true
      for (const ms of CHECKS_MS) timeout(() => isListening() && (message.value = CONNECTED), ms)
      timeout(() => (retrying.value = false), CHECKS_MS.at(-1)!)
    }
  }

  function openApp(app: keyof typeof APPS) {
    const name = APPS[app]
    message.value = askShell(() => androidBridge()?.openPaymentApp?.(app))
      ? `已请求打开${name}。请自行找到单笔支付详情；已有手动账单请勿重复补录。`
      : `未能打开${name}，请手动打开${name}查看单笔支付详情，再核对本机待确认。`
  }

  async function openSettings(engine: Engine) {
    const { page, title, guide, otherwise } = SETTINGS_PAGES[engine]
    const brand = askShell(() => androidBridge()?.getDeviceBrand?.()) || navigator.userAgent
    const needsGuide = GUARDS_SETTINGS.test(brand) && !services.value[engine]
    if (needsGuide && !(await showAppConfirm(guide, title, '🛡️', '前往设置', '先看看'))) return
    if (!openPage(page)) void showAppAlert(otherwise, '系统设置指引', '⚙️')
  }

  /** Where the shell cannot ask the system to let it run, a guide helps. */
  function mend(service: Engine | 'battery', showGuide: () => void) {
    if (service !== 'battery') void openSettings(service)
    else if (!openPage('requestIgnoreBatteryOptimization')) showGuide()
  }

  return {
    services,
    message,
    retrying,
    read,
    refresh,
    retry,
    openApp,
    openSettings,
    mend,
  }
}

export function openAppDetails() {
  const otherwise = '请在手机【系统设置 -> 应用设置 -> 应用管理】中搜索「禾禾记账」，进入应用详情页。'
  if (!openPage('openAppDetailsSettings')) void showAppAlert(otherwise, '应用设置指引', '⚙️')
}

type SettingsPage =
  | 'openAccessibilitySettings'
  | 'openNotificationListenerSettings'
  | 'openAppDetailsSettings'
  | 'requestIgnoreBatteryOptimization'

/** False when the shell has no way there. */
function openPage(page: SettingsPage) {
  const bridge = androidBridge()
  if (!bridge?.[page]) return false
  askShell(() => bridge[page]!())
  return true
}
