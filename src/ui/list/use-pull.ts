/*
 * Turns the touch events of one finger into a status and a distance that a page can draw. A touch
 * at the top sets the starting point, moves stretch the distance, and lifting the finger either
 * starts the refresh or resets everything. The refresh reports back through a callback, after
 * which the result is shown briefly and the state returns to idle. From the start of a refresh
 * until then, new touches and moves are ignored.
 */
import { computed, onBeforeUnmount, ref } from 'vue'

export type PullStatus = 'idle' | 'pulling' | 'ready' | 'refreshing' | 'success'

/** Says that the refresh has ended, well or not, in words for the person. */
export type PullDone = (message?: string) => void

interface PullOptions {
  threshold: () => number
  maxPull: () => number
  disabled: () => boolean
  /** How far the content is scrolled down. */
  scrollTop: () => number
  /**
   * Must call done after a failure too: no time limit here ends the refreshing state.
   */
  refresh: (done: PullDone) => void
}

const RESISTANCE = 0.52
/**
 * A release counts from this share of the threshold: with 45, from 40.5.
 */
const CLOSE_ENOUGH = 0.9
const SHOWN_PULL = 8
/** So far down the content stays while there is something to read above it. */
export const OPEN_AT = 52
const SHORTEST_REFRESH = 120
const RESULT_SHOWN_FOR = 240

/** The content of a page drawn down by a finger to ask for a refresh. */
export function usePull({ threshold, maxPull, disabled, scrollTop, refresh }: PullOptions) {
  const status = ref<PullStatus>('idle')
  const distance = ref(0)
  const dragging = ref(false)
  const message = ref('刷新完成')

  const open = computed(() => status.value === 'refreshing' || status.value === 'success')
  const label = computed(() => {
    if (status.value === 'ready') return '释放立即刷新'
    if (status.value === 'refreshing') return '正在刷新数据...'
    return status.value === 'success' ? message.value : '下拉刷新'
  })
  const arrowAngle = computed(() =>
    status.value === 'ready' ? 180 : Math.round(Math.min(1, distance.value / threshold()) * 180),
  )

  let start: { x: number; y: number } | undefined
  // Names the refresh that is under way. A reset raises it too, which makes an answer still on its
  // way outdated.
  let serial = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function onTouchstart({ touches }: TouchEvent) {
    if (disabled() || open.value) return
    const touch = touches[0]!
    dragging.value = false
    // One pixel of scroll is tolerated here, but onTouchmove draws nothing until that is gone as
    // well.
    start = scrollTop() <= 1 ? { x: touch.clientX, y: touch.clientY } : undefined
  }

  function onTouchmove(event: TouchEvent) {
    if (!start || disabled() || open.value) return
    const touch = event.touches[0]!
    const down = touch.clientY - start.y
    // Judged only before anything is drawn: 80 sideways and 60 down is no pull, and neither is a
    // first move upwards. Once the content has moved, the finger may drift sideways.
    if (distance.value === 0 && Math.abs(touch.clientX - start.x) > down) {
      start = undefined
      return
    }
    // The starting point is kept, so a finger that turns down again goes on with the same pull.
    if (down <= 0 || scrollTop() > 0) {
      distance.value = 0
      status.value = 'idle'
      return
    }
    dragging.value = true
    distance.value = Math.min(maxPull(), down * RESISTANCE)
    const ready = distance.value >= threshold()
    // Only the step into ready is felt, not each further move beyond the threshold.
    if (ready && status.value !== 'ready') vibrate(10)
    status.value = ready ? 'ready' : 'pulling'
    // Keeps the browser from scrolling along. This works only in a listener that is not passive.
    if (distance.value > SHOWN_PULL && event.cancelable) event.preventDefault()
  }

  function onTouchend() {
    start = undefined
    // Without a drag nothing may be reset, or a tap during a refresh would cancel it.
    if (!dragging.value) return
    dragging.value = false
    if (distance.value >= CLOSE_ENOUGH * threshold()) startRefresh()
    else reset()
  }

  function onTouchcancel() {
    dragging.value = false
    reset()
  }

  function startRefresh() {
    const own = ++serial
    const began = performance.now()
    let answered = false
    status.value = 'refreshing'
    distance.value = OPEN_AT
    vibrate(15)
    // The default is set anew each time, because message still holds the text of the refresh
    // before.
    refresh((text = '刷新完成') => {
      if (answered || own !== serial) return
      answered = true
      message.value = text
      // Shorter, and the eye would see a flicker instead of a refresh.
      timer = setTimeout(showResult, Math.max(0, SHORTEST_REFRESH - (performance.now() - began)))
    })
  }

  function showResult() {
    status.value = 'success'
    vibrate(12)
    timer = setTimeout(reset, RESULT_SHOWN_FOR)
  }

  function reset() {
    // One variable holds first the wait for the result and then the wait for this reset, so one
    // clearing covers both.
    clearTimeout(timer)
    serial++
    distance.value = 0
    status.value = 'idle'
    start = undefined
  }

  onBeforeUnmount(reset)

  return {
    status,
    distance,
    dragging,
    open,
    label,
    arrowAngle,
    onTouchstart,
    onTouchmove,
    onTouchend,
    onTouchcancel,
  }
}

function vibrate(ms: number) {
  try {
    navigator.vibrate?.(ms)
  } catch {
    // A device that doesn't want to.
  }
}
