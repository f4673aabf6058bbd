/** The screens that can be tried, in CSS pixels. */
export const PREVIEW_DEVICE_PRESETS = [
  { name: '标准手机', width: 390, height: 844 },
  { name: '小屏手机', width: 360, height: 800 },
  { name: '宽屏手机', width: 412, height: 915 },
  { name: '大屏手机', width: 430, height: 932 },
]

export const SAFE_TOPS = [
  { value: 40, text: 'Android 40px' },
  { value: 48, text: '鸿蒙 48px' },
  { value: 24, text: '24px' },
  { value: 0, text: 'Web 0px' },
]

/** What may be typed for a size of one's own, and what counts as long as nothing is. */
export const OWN_SIZE = {
  width: { least: 280, most: 900, usual: 393 },
  height: { least: 400, most: 2000, usual: 852 },
}

export function sizeFrom(typed: unknown, { least, most, usual }: (typeof OWN_SIZE)['width']): number {
  const size = typed === '' ? Number.NaN : Number(typed)
  return Number.isFinite(size) ? Math.min(most, Math.max(least, Math.round(size))) : usual
}

/** The phone's own edge, on both sides together. */
const EDGES = 16

/** How much smaller the screen is drawn, so that the phone fits. It is never drawn larger. */
export const scaleFor = (room: number, width: number) => Math.min(1, Math.max(100, room - EDGES) / width)
