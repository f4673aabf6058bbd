/*
 * Turns taps into a short run of pictures and a speech bubble that hides by itself. A counted tap
 * starts two independent timers, one stepping through the frames and one for the bubble, and both
 * are cleared before they are set again. The theme is passed as a getter, so the computed values
 * follow a change of skin. Unmounting stops both timers.
 */
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import type { SkinTheme } from '@/ledger/skins/catalogue'

const ANYONE = '/assets/skins/omni_boy.png'
const BOUNCE = 600
const FRAME = 150
const REST_BETWEEN_TAPS = 500

/** The companion of a skin moves when it is tapped, and then speaks for a while. */
export function useCharacter(theme: () => SkinTheme, speaksFor: number) {
  const animating = ref(false)
  const frame = ref(0)
  const bubbleShown = ref(false)
  let lastTap = 0
  let frameTimer: ReturnType<typeof setTimeout> | undefined
  let bubbleTimer: ReturnType<typeof setTimeout> | undefined

  const frames = computed(() => {
    const { frames: pictures, characterAvatar } = theme()
    return pictures?.length ? pictures : [characterAvatar || ANYONE]
  })
  const picture = computed(() =>
    animating.value ? frames.value[frame.value] : theme().characterAvatar || frames.value[0],
  )

  watch(
    () => theme().id,
    () => {
      // Fetches the pictures ahead of the first tap, since a frame lasts just 150 ms and a late
      // download would leave gaps.
      if (theme().isExclusive) for (const address of frames.value) new Image().src = address
    },
    { immediate: true },
  )

  /** A hasty tap does not count. */
  function tap(): boolean {
    const now = Date.now()
    if (now - lastTap < REST_BETWEEN_TAPS) return false
    lastTap = now
    move()
    bubbleShown.value = true
    clearTimeout(bubbleTimer)
    bubbleTimer = setTimeout(() => (bubbleShown.value = false), speaksFor)
    return true
  }

  // With four pictures, frames 0 to 3 start at 0, 150, 300 and 450 ms, and the rest comes at 600.
  // A tap may count after 500 ms, while that run is still going, so the old timer must go first or
  // two chains would advance the same frame.
  function move() {
    clearTimeout(frameTimer)
    frame.value = 0
    animating.value = true
    if (frames.value.length > 1) frameTimer = setTimeout(nextFrame, FRAME)
    else frameTimer = setTimeout(rest, BOUNCE)
  }

  function nextFrame() {
    if (frame.value + 1 >= frames.value.length) return rest()
    frame.value++
    frameTimer = setTimeout(nextFrame, FRAME)
  }

  function rest() {
    animating.value = false
    frame.value = 0
  }

  function calmDown() {
    clearTimeout(frameTimer)
    clearTimeout(bubbleTimer)
    rest()
    bubbleShown.value = false
  }

  onBeforeUnmount(calmDown)

  return { picture, animating, bubbleShown, tap, calmDown }
}
