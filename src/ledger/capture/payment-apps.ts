const WECHAT = 'com.tencent.mm'
const ALIPAY = 'com.eg.android.AlipayGphone'
/** The one bank whose notices are taken. */
const BANK = 'com.chinamworld.main'

/** The names under which the shell tells of what it read from a payment screen. */
const SCREENS = new Map([
  ['A11Y_WECHAT', WECHAT],
  ['A11Y_ALIPAY', ALIPAY],
])

/** Wallets and assistants of the device, whose notices pass on those of the payment apps. */
const RELAYS = ['com.miui.tsmclient', 'com.mipay.wallet', 'com.xiaomi.wallet', 'com.miui.personalassistant']

const SUPPORTED: unknown[] = [WECHAT, ALIPAY, BANK, ...SCREENS.keys(), ...RELAYS]

export const isBankApp = (app: unknown) => app === BANK

export const isSupportedPaymentApp = (app: unknown): app is string => SUPPORTED.includes(app)

/** The bank tells of its cards in notices; the payment apps tell of everything else. */
export function isCaptureChannelAllowed(app: unknown, paymentChannel: unknown, captureMethod: unknown) {
  const isBankChannel = String(paymentChannel).toUpperCase() === 'BANK'
  return isBankApp(app) ? isBankChannel && captureMethod === 'NOTIFICATION' : !isBankChannel
}

/** The app in which the money moved, whoever told of it. */
export function canonicalPaymentApp(app: string, paymentChannel?: string): string {
  if (RELAYS.includes(app)) return paymentChannel === 'ALIPAY' ? ALIPAY : WECHAT
  return SCREENS.get(app) ?? app
}

export const isWalletApp = (app: string) => app === WECHAT || app === ALIPAY
