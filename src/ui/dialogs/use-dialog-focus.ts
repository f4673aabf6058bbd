import { nextTick, onScopeDispose, watch, type Ref } from 'vue'
import { appLocked } from '@/platform/app-lock'
import { isForInputMethod } from '@/platform/input-method'
import { createLayer, isOpen, openDialogs, putOnTop, takeAway, type Layer } from './open-layers'

interface DialogFocusOptions extends Pick<Layer, 'insists' | 'stays'> {
  /** Where the focus goes first; without it, to what is marked `autofocus`, or else to the dialog itself. */
  first?: () => HTMLElement | null
  onEscape?: () => void
}

const CONTROLS = 'a[href], button, input, select, textarea, summary, [tabindex]'

/** How many dialogs can be closed, one after the other. */
export const countOpenDialogs = () =>
  openDialogs().reduce((count, { stays }) => (stays?.() ? 0 : count + 1), 0)

/** For a phone's back button, which does what Escape does on a keyboard, whatever has the focus. */
export function pressEscape() {
  const panel = topmostPanel()
  panel?.focus({ preventScroll: true })
  panel?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
}

/** A dialog takes the focus, keeps it while it is shown, and gives it back. `zIndex` draws it in the same order. */
export function useDialogFocus(
  panel: Readonly<Ref<HTMLElement | null>>,
  shown: () => boolean,
  options: DialogFocusOptions = {},
) {
  const { insists, stays } = options
  const layer = createLayer({ panel, insists, stays })
  /** Behind the app lock a dialog may open, too, but the keyboard belongs to the lock. */
  const isOnTop = () => !appLocked.value && openDialogs().at(-1) === layer
  let opener: Element | null = null
  // While a closing dialog fades out, the ref is empty already.
  let taken: HTMLElement | null = null

  watch(shown, (isShown) => (isShown ? open() : close()), { immediate: true, flush: 'post' })
  onScopeDispose(close)

  async function open() {
    opener = document.activeElement
    putOnTop(layer)
    document.addEventListener('keydown', onKeydown)
    await nextTick()
    taken = panel.value
    if (isOnTop()) focusFirst()
  }

  function focusFirst() {
    const first = options.first?.() ?? panel.value?.querySelector<HTMLElement>('[autofocus]') ?? panel.value
    first?.focus({ preventScroll: true })
  }

  function close() {
    if (!isOpen(layer)) return
    takeAway(layer)
    document.removeEventListener('keydown', onKeydown)
    const active = document.activeElement
    const isFree = !active || active === document.body || taken?.contains(active)
    if (isFree) giveFocusBack(opener)
    opener = taken = null
  }

  function onKeydown(event: KeyboardEvent) {
    // One press closes one dialog: the one below becomes the topmost while the event still travels.
    if (!isOnTop() || event.defaultPrevented || isForInputMethod(event)) return
    if (event.key === 'Tab') keepTabInside(event, panel.value)
    if (event.key === 'Escape' && options.onEscape && !stays?.()) {
      event.preventDefault()
      options.onEscape()
    }
  }

  return { isOnTop, focusFirst, zIndex: layer.zIndex }
}

/** What had the focus may be gone, or covered meanwhile: then the focus goes to what is on top. */
export function giveFocusBack(former: Element | null) {
  const top = topmostPanel()
  const isInSight = former?.isConnected && (!top || top.contains(former))
  const below = isInSight ? former : top
  if (below instanceof HTMLElement) below.focus({ preventScroll: true })
}

/** After the last control comes the first one again. */
export function keepTabInside(event: KeyboardEvent, panel: HTMLElement | null) {
  const controls = controlsIn(panel)
  const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
  const active = document.activeElement
  const isInside = active !== panel && panel?.contains(active)
  if (isInside && active !== from) return
  event.preventDefault()
  to?.focus()
}

const topmostPanel = () => openDialogs().at(-1)?.panel?.value

function controlsIn(panel: HTMLElement | null) {
  const controls = [...(panel?.querySelectorAll<HTMLElement>(CONTROLS) ?? [])]
  return controls.filter(
    (control) =>
      control.tabIndex >= 0 && !control.matches('[disabled]') && control.getClientRects().length > 0,
  )
}
