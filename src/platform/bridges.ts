// The shells around the page (an Android app, a desktop app) put these objects on the window. Every member is
// optional, and a member that throws counts as absent.

export interface AndroidBridge {
  syncLedgerIdentity?(userId: string, bookId: string): void
  syncAuthToken?(token: string): void
  notifyAppReady?(): void
  consumePendingAppEvent?(): string | null
  getDevicePlatform?(): string
  isHarmonyOS?(): boolean
  getNativeVersionCode?(): number | string
  getNativeVersionName?(): string
  setAppLockProtection?(enabled: boolean): void
  readSecureCredential?(): string
  writeSecureCredential?(text: string): boolean
  getStatusBarHeightDp?(): number
  setStatusBarStyle?(light: boolean): void
  setCanGoBack?(open: boolean): void
  showPushNotification?(title: string, content: string, actionUrl: string): void
  getNativeSkin?(): string
  saveNativeSkin?(id: string): void
  playNativeSound?(name: string): void
  performHaptic?(kind: string): void
  notifyWidgetsRefresh?(): void
  updateWidgetData?(snapshot: string): void
  /** Downloads a package and offers to install it. */
  downloadAndInstallApk?(address: string): void
  openInExternalBrowser?(address: string): void
  isNotificationEnabled?(): boolean
  requestNotificationPermission?(): void
  openNotificationSettings?(): void
  sendTestNotification?(): void
  scheduleDailyReminder?(hour: number, minute: number, enabled: boolean): void
  setWindowSecure?(secure: boolean): void

  // Payments that the shell has seen. Each belongs to the user and the book that `syncLedgerIdentity` named last.
  /** Those that wait to be taken over: a list of events, as JSON. */
  getPendingOutbox?(): string
  /** The page keeps the payment from now on. */
  ackCapturedEvent?(sourcePackage: string, eventId: string, userId: string, bookId: string): void
  ackOutboxEvent?(eventId: string): void
  /** Gives a payment that belongs to nobody to this user and book. */
  claimCapturedEvent?(sourcePackage: string, eventId: string, userId: string, bookId: string): void
  /** What is wrong with the watching, in words for the person. */
  getCaptureWarning?(): string
  updateAutomationSettings?(settings: string): void
  getAutomationDiagnostics?(): string
  isAccessibilityServiceEnabled?(): boolean
  isNotificationListenerEnabled?(): boolean
  isBatteryOptimizationIgnored?(): boolean
  /** Tells whether it could ask the system to connect anew. */
  retryNotificationListener?(): boolean
  openPaymentApp?(app: 'WECHAT' | 'ALIPAY'): boolean
  openAccessibilitySettings?(): void
  openNotificationListenerSettings?(): void
  openAppDetailsSettings?(): void
  requestIgnoreBatteryOptimization?(): void
  getDeviceBrand?(): string

  /** Ends what the shell listens to. */
  cancelNativeSpeechInput?(): void
  openVoiceInputSettings?(): void

  /** Pictures are data addresses. */
  saveImageToGallery?(picture: string, fileName: string): void
  shareImageToChannel?(channel: string, text: string, picture: string): void
  shareTextOrImage?(text: string, picture: string): void
}

export interface DesktopBridge {
  apiBaseUrl?: string
  /** How the shell reaches a server, such as `local-service`. */
  backendMode?: string
  /** Tells what answers at an address, or throws. */
  checkBackend?(address: string): Promise<{ service?: string; version?: string }>
  setAppLockProtection?(enabled: boolean): void
  readSecureCredential?(): string
  writeSecureCredential?(text: string): boolean
}

export interface NativeRuntime {
  isNativePlatform?(): boolean
  getPlatform?(): string
}

declare global {
  interface Window {
    AndroidBridge?: AndroidBridge
    DesktopBridge?: DesktopBridge
    NativeRuntime?: NativeRuntime
    __handleNativeBack?: () => boolean
  }
}

export const androidBridge = () => window.AndroidBridge
export const desktopBridge = () => window.DesktopBridge
export const nativeRuntime = () => window.NativeRuntime

/** Runs a call into a shell. A throwing shell never breaks the page. */
export function askShell<T>(call: () => T, failure?: string): T | undefined {
  try {
    return call()
  } catch (error) {
    if (failure) console.warn(failure, error)
    return undefined
  }
}

export function syncNativeLedgerIdentity(userId: string, bookId: string) {
  askShell(() => androidBridge()?.syncLedgerIdentity?.(userId === 'guest' ? '' : userId, bookId))
}

export function syncNativeAuthToken(token: string) {
  askShell(() => androidBridge()?.syncAuthToken?.(token))
}

export function notifyNativeAppReady() {
  askShell(() => androidBridge()?.notifyAppReady?.())
}
