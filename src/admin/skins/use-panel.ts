import { onScopeDispose, ref } from 'vue'
import { createDisposables } from '@/platform/disposables'
import { isForInputMethod } from '@/platform/input-method'

const readQuery = () => new URLSearchParams(location.hash.split('?')[1])

/** Whether the studio is open, or the library beside it. The address remembers it. */
export function usePanel() {
  const isCreatorOpen = ref(readQuery().get('panel') !== 'library')

  function setCreatorPanel(isOpen: boolean) {
    isCreatorOpen.value = isOpen
    const query = readQuery()
    query.set('tab', 'skins')
    query.set('panel', isOpen ? 'creator' : 'library')
    history.replaceState(history.state, '', `#backyard?${query}`)
  }

  const { on, dispose } = createDisposables()
  on(window, 'keydown', (event: KeyboardEvent) => {
    // What lies over the page has closed first.
    if (event.key !== 'Escape' || event.defaultPrevented || isForInputMethod(event)) return
    if (isCreatorOpen.value) setCreatorPanel(false)
  })
  onScopeDispose(dispose)

  return { isCreatorOpen, setCreatorPanel }
}
