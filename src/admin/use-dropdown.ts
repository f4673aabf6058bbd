import { onScopeDispose, ref, watch, type Ref } from 'vue'
import { createDisposables } from '@/platform/disposables'
import { isForInputMethod } from '@/platform/input-method'
import { createLayer, putOnTop, takeAway } from '@/ui/dialogs/open-layers'

/** A panel under the button that opens it. It closes on Escape, by the back button, and once the operator turns to anything outside `root`. */
export function useDropdown(
  root: Readonly<Ref<HTMLElement | null>>,
  opener: Readonly<Ref<HTMLElement | null>>,
) {
  const isOpen = ref(false)

  /** What was in the panel can't keep the focus. */
  function close() {
    if (root.value?.contains(document.activeElement)) opener.value?.focus()
    isOpen.value = false
  }

  const layer = createLayer({ panel: root })
  watch(isOpen, (isShown) => (isShown ? putOnTop(layer) : takeAway(layer)))

  const { on, add, dispose } = createDisposables()
  add(() => takeAway(layer))
  on(document, 'keydown', (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isForInputMethod(event) || !isOpen.value) return
    event.preventDefault()
    close()
  })
  for (const turn of ['pointerdown', 'focusin']) {
    on(document, turn, ({ target }) => {
      if (!root.value?.contains(target)) isOpen.value = false
    })
  }
  onScopeDispose(dispose)

  return { isOpen, close }
}
