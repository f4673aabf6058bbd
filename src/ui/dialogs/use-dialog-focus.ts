import { nextTick, onScopeDispose, shallowReactive, watch, type Ref } from 'vue'

interface DialogFocusOptions {
  /** Where the focus goes first; without it, to what is marked `autofocus`, or else to the dialog itself. */
  first?: () => HTMLElement | null
  onEscape?: () => void
}

const CONTROLS = 'a[href], button, input, select, textarea, summary, [tabindex]'

type Panel = Readonly<Ref<HTMLElement | null>>

/** The open dialogs, the topmost last. Only that one answers to the keyboard. */
const openDialogs = shallowReactive<{ panel: Panel }[]>([])

export const countOpenDialogs = () => openDialogs.length

/** For a phone's back button, which does what Escape does on a keyboard, whatever has the focus. */
export function pressEscape() {
  const panel = openDialogs.at(-1)?.panel.value
  panel?.focus({ preventScroll: true })
  panel?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
}

/** A dialog takes the focus, keeps it while it is shown, and gives it back. */
export function useDialogFocus(panel: Panel, shown: () => boolean, options: DialogFocusOptions = {}) {
  const self = { panel }
  const isOnTop = () => openDialogs.at(-1) === self
  let opener: Element | null = null
  // While a closing dialog fades out, the ref is empty already.
  let taken: HTMLElement | null = null

  watch(shown, (isShown) => (isShown ? open() : close()), { immediate: true, flush: 'post' })
  onScopeDispose(close)

  async function open() {
    opener = document.activeElement
    openDialogs.push(self)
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
    if (!openDialogs.includes(self)) return
    openDialogs.splice(openDialogs.indexOf(self), 1)
    document.removeEventListener('keydown', onKeydown)
    const active = document.activeElement
    const isFree = !active || active === document.body || taken?.contains(active)
    if (isFree) focusBelow()
    opener = taken = null
  }

  /** A button that the dialog has made needless is gone: then the focus goes to the page it stood on. */
  function focusBelow() {
    const below = opener?.isConnected ? opener : openDialogs.at(-1)?.panel.value
    if (below instanceof HTMLElement) below.focus({ preventScroll: true })
  }

  function onKeydown(event: KeyboardEvent) {
    // One press closes one dialog: the one below becomes the topmost while the event still travels.
    if (!isOnTop() || event.defaultPrevented || event.isComposing) return
    if (event.key === 'Tab') keepInside(event)
    if (event.key === 'Escape' && options.onEscape) {
      event.preventDefault()
      options.onEscape()
    }
  }

  function keepInside(event: KeyboardEvent) {
    const controls = controlsIn(panel.value)
    const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
    const active = document.activeElement
    const isInside = active !== panel.value && panel.value?.contains(active)
    if (isInside && active !== from) return
    event.preventDefault()
    to?.focus()
  }

  return { isOnTop, focusFirst }
}

function controlsIn(panel: HTMLElement | null) {
  const controls = [...(panel?.querySelectorAll<HTMLElement>(CONTROLS) ?? [])]
  return controls.filter(
    (control) =>
      control.tabIndex >= 0 && !control.matches('[disabled]') && control.getClientRects().length > 0,
  )
}
