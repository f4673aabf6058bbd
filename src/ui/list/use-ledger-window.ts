import {
  computed,
  nextTick,
  onBeforeUnmount,
  onMounted,
  ref,
  shallowRef,
  triggerRef,
  watch,
  type Directive,
  type Ref,
} from 'vue'
import { nextTurn } from '@/base/slices'
import type { DayGroup } from '@/ledger/types'
import {
  MOST_UNWINDOWED,
  ROWS_BEYOND_VIEW,
  countItems,
  drawnRows,
  heightOf,
  ledgerRows,
  pinnedHeader,
  rowAt,
  rowOffsets,
  type LedgerListRow,
} from './ledger-window'

/** A row near the top of the view and how far below that top it begins. */
interface Anchor {
  key: string
  distance: number
}

const USUAL_VIEW = 800
const USUAL_BAR = 36
const MOST_ANCHORS = 5
/** They fill the view, and are drawn without holding up the page. */
const ROWS_AT_ONCE = 12

/**
 * Decides which rows of a long list are drawn. The rows under the reader's eyes stay where they are when rows above
 * them come, go, or turn out taller than expected.
 */
export function useLedgerWindow(
  list: Readonly<Ref<HTMLElement | null>>,
  bar: Readonly<Ref<HTMLElement | null>>,
  days: () => readonly DayGroup[],
  resetKey: () => string,
) {
  const rows = computed(() => ledgerRows(days()))
  const itemCount = computed(() => countItems(rows.value))
  const windowed = computed(() => itemCount.value > MOST_UNWINDOWED)

  const measured = shallowRef(new Map<string, number>())
  const offsets = computed(() => rowOffsets(rows.value, measured.value))

  /** How far the top of the list lies above the top of the view. */
  const scrolled = ref(0)
  const viewHeight = ref(USUAL_VIEW)
  const focusedKey = ref('')

  // Whole numbers, so that scrolling draws anew only when a row comes or goes.
  const firstRow = computed(() =>
    windowed.value ? rowAt(offsets.value, Math.max(0, scrolled.value - ROWS_BEYOND_VIEW)) : 0,
  )
  const lastWanted = computed(() =>
    windowed.value
      ? rowAt(offsets.value, scrolled.value + viewHeight.value + ROWS_BEYOND_VIEW)
      : rows.value.length - 1,
  )
  /** The list is drawn bit by bit at first. */
  const mostRows = ref(ROWS_AT_ONCE)
  const lastRow = computed(() => Math.min(lastWanted.value, firstRow.value + mostRows.value - 1))
  watch(
    [lastWanted, lastRow],
    async () => {
      if (lastRow.value === lastWanted.value) return
      await nextTurn()
      mostRows.value += ROWS_AT_ONCE
    },
    { immediate: true },
  )

  const focusedRow = computed(() =>
    focusedKey.value ? rows.value.findIndex(({ key }) => key === focusedKey.value) : -1,
  )
  const drawn = computed(() =>
    drawnRows(rows.value, offsets.value, [firstRow.value, lastRow.value], focusedRow.value),
  )
  const spaceAfter = computed(
    () => offsets.value.at(-1)! - offsets.value[Math.max(lastRow.value, focusedRow.value) + 1]!,
  )

  const barHeight = ref(USUAL_BAR)
  const pinnedRow = computed(() => pinnedHeader(rows.value, offsets.value, scrolled.value, barHeight.value))
  /** The bar sticks to the top of the view for as long as its day lasts, and is then pushed out by the next one. */
  const pinned = computed(() => {
    const header = rows.value[pinnedRow.value]
    if (!header) return undefined
    const { day, dayIndex } = header
    const top = offsets.value[pinnedRow.value + 1]! - barHeight.value
    const end = offsets.value[pinnedRow.value + 1 + day.items.length]!
    return { day, dayIndex, top, height: end - top }
  })

  let scroller: HTMLElement | undefined
  let scrollerWidth = 0
  let anchors: Anchor[] = []
  let settling = 0
  const drawnElements = new Map<Element, LedgerListRow>()
  const newHeights = new Map<Element, number>()
  const observer = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(noteSizes)

  function measureView() {
    if (!scroller || !list.value) return
    scrolled.value = topOf(scroller) + scroller.clientTop - topOf(list.value)
    viewHeight.value = scroller.clientHeight || USUAL_VIEW
    barHeight.value = bar.value?.offsetHeight || barHeight.value
    anchors = takeAnchors()
  }

  function takeAnchors(): Anchor[] {
    if (scrolled.value <= 0) return []
    const first = rowAt(offsets.value, scrolled.value)
    return rows.value
      .slice(first, first + MOST_ANCHORS)
      .map(({ key }, index) => ({ key, distance: offsets.value[first + index]! - scrolled.value }))
  }

  /** Brings the first anchor that is still there back to where the reader saw it. */
  function restoreAnchors() {
    if (!scroller || !list.value) return
    for (const { key, distance } of anchors) {
      const index = rows.value.findIndex((row) => row.key === key)
      if (index < 0) continue
      const listTop = topOf(list.value) - topOf(scroller) - scroller.clientTop + scroller.scrollTop
      const place = Math.max(0, listTop + offsets.value[index]! - distance)
      // Even an equal value would stop a flick of the finger.
      if (Math.abs(place - scroller.scrollTop) > 0.5) scroller.scrollTop = place
      break
    }
    measureView()
  }

  function noteSizes(entries: ResizeObserverEntry[]) {
    for (const { target, borderBoxSize } of entries) {
      newHeights.set(target, borderBoxSize?.[0]?.blockSize ?? (target as HTMLElement).offsetHeight)
    }
    settling ||= requestAnimationFrame(settle)
  }

  async function settle() {
    settling = 0
    let changed = false
    if (scroller && newHeights.delete(scroller)) {
      const isTurned = scroller.clientWidth > 0 && scroller.clientWidth !== scrollerWidth
      if (isTurned && measured.value.size) {
        measured.value.clear()
        changed = true
      }
      if (isTurned) scrollerWidth = scroller.clientWidth
      if (!changed) measureView()
    }
    for (const [element, height] of newHeights) {
      const row = drawnElements.get(element)
      if (!row || !height || Math.abs(height - heightOf(row, measured.value)) <= 0.5) continue
      measured.value.set(row.key, height)
      changed = true
    }
    newHeights.clear()
    if (!changed) return
    triggerRef(measured)
    await nextTick()
    restoreAnchors()
  }

  /** Marks the element of a row, so that its height is known. */
  const vMeasured: Directive<HTMLElement, LedgerListRow> = {
    mounted(element, { value }) {
      drawnElements.set(element, value)
      observer?.observe(element)
    },
    beforeUnmount(element) {
      drawnElements.delete(element)
      observer?.unobserve(element)
    },
  }

  watch(
    [rows, resetKey],
    ([, key], [, formerKey]) => {
      if (key !== formerKey) {
        anchors = []
        focusedKey.value = ''
        scroller?.scrollTo(0, 0)
      }
      if (measured.value.size) {
        const keys = new Set(rows.value.map((row) => row.key))
        for (const known of measured.value.keys()) if (!keys.has(known)) measured.value.delete(known)
      }
      restoreAnchors()
    },
    { flush: 'post' },
  )

  onMounted(async () => {
    // Asked for places at once, the browser would have to lay out the whole page in the same task.
    await nextTurn()
    scroller = scrollerOf(list.value)
    if (!scroller) return
    scrollerWidth = scroller.clientWidth
    scroller.addEventListener('scroll', measureView, { passive: true })
    observer?.observe(scroller)
    measureView()
  })

  onBeforeUnmount(() => {
    observer?.disconnect()
    cancelAnimationFrame(settling)
    scroller?.removeEventListener('scroll', measureView)
    scroller = undefined
  })

  return { rows, itemCount, windowed, drawn, spaceAfter, pinned, focusedKey, vMeasured, measureView }
}

const topOf = (element: Element) => element.getBoundingClientRect().top

function scrollerOf(element: HTMLElement | null): HTMLElement | undefined {
  for (let parent = element?.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  }
  return undefined
}
