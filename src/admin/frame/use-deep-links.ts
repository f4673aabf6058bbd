import { onScopeDispose, watch } from 'vue'
import { createDisposables } from '@/platform/disposables'
import type { PageName } from '../pages'
import { useNavigation } from '../use-navigation'
import { readDeepLink, writeDeepLink, type Linked } from './deep-link'

/** The address opens the page that it names, and then names the one that is open. */
export function useDeepLinks(pages: Linked<PageName>) {
  const { place, switchTab } = useNavigation()
  const named = () => readDeepLink(location.hash, pages)

  function restoreDeepLink() {
    const asked = named()
    if (asked) switchTab(asked.page, asked.userId)
    history.replaceState({ ...history.state, isFollowed: true }, '')
  }

  /** The browser's history gets no step of it: back leads out of the console. */
  function updateDeepLink() {
    const link = writeDeepLink(place.value, pages)
    const asked = named()
    if (!asked || writeDeepLink(asked, pages) !== link) history.replaceState(history.state, '', link)
  }

  restoreDeepLink()
  watch(place, updateDeepLink)
  const { on, dispose } = createDisposables()
  // Back closes a dialog, and leads nowhere else, though the address from before may name another page.
  on(window, 'hashchange', () => (history.state?.isFollowed ? updateDeepLink() : restoreDeepLink()))
  onScopeDispose(dispose)
}
