import { androidBridge, askShell } from '@/platform/bridges'
import { isHarmonyAgent } from '@/platform/run-mode'

const HARMONY_HEIGHT = 48
const LOWEST_HARMONY_HEIGHT = 46
const ANDROID_HEIGHT = 40

/** Keeps the page clear of the status bar: by the height that the shell reports, else by what such devices have. */
export function applyStatusBarHeight() {
  const root = document.documentElement
  const harmony = isHarmonyAgent() || askShell(() => androidBridge()?.isHarmonyOS?.()) === true
  const height = statusBarHeight(reportedHeight(), harmony, /android/i.test(navigator.userAgent))
  if (height > 0) root.style.setProperty('--app-status-bar-height', `${height}px`)
  if (harmony) root.classList.add('is-harmonyos')
}

function statusBarHeight(reported: number, harmony: boolean, android: boolean) {
  if (harmony) return reported < LOWEST_HARMONY_HEIGHT ? HARMONY_HEIGHT : reported
  if (reported > 0) return reported
  return android ? ANDROID_HEIGHT : 0
}

const reportedHeight = () =>
  Number(askShell(() => androidBridge()?.getStatusBarHeightDp?.(), '获取原生状态栏高度失败:')) || 0

/** Dark icons stand on the pale top of the keypad, light ones on the coloured headers. */
export function applyStatusBarStyle(light: boolean) {
  askShell(() => androidBridge()?.setStatusBarStyle?.(light))
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', light ? '#FFFFFF' : '#5D4777')
}
