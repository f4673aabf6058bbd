import type { Ref } from 'vue'
import { isForInputMethod } from '@/platform/input-method'
import { useDialogFocus } from '@/ui/dialogs/use-dialog-focus'
import { isAmountKey, type AmountKey } from '../amount/amount-keys'

interface Deeds {
  press: (key: AmountKey) => void
  save: () => void
  leave: () => void
}

/** A keyboard does what the keys on the screen do, unless somebody writes in a field. */
export function useKeyboard(panel: Readonly<Ref<HTMLElement | null>>, { press, save, leave }: Deeds) {
  const focusPanel = () => panel.value?.focus()
  const onEscape = () => (isTextField(document.activeElement) ? focusPanel() : leave())
  const { isOnTop } = useDialogFocus(panel, () => true, { onEscape })

  /** With the focus on the panel itself, Enter saves; on a button it presses that button. */
  function onKeydown(event: KeyboardEvent) {
    const { key, target } = event
    if (!isOnTop() || isForInputMethod(event) || event.ctrlKey || event.metaKey || event.altKey) return
    if (key === 'Enter' && (target === panel.value || isTextField(target))) {
      event.preventDefault()
      if (isTextField(target)) focusPanel()
      else if (!event.repeat) save()
    } else if (isAmountKey(key) && !isTextField(target)) {
      event.preventDefault()
      focusPanel()
      press(key)
    }
  }

  /** Whoever presses a button with the mouse goes on typing: the focus comes back here, and Enter saves. */
  function onClick({ target, detail }: MouseEvent) {
    const isByKeyboard = detail === 0
    if (!isByKeyboard && isOnTop() && !isTextField(target)) focusPanel()
  }

  return { onKeydown, onClick }
}

const isTextField = (target: EventTarget | null) => target instanceof HTMLInputElement
