import { nextTick, watch } from 'vue'
import type { Disposables } from '@/platform/disposables'
import { countOpenDialogs, pressEscape } from '@/ui/dialogs/use-dialog-focus'
import { ledgerUsable } from './login-state'
import { returnToFormerTab, tabHistory } from './navigation'

/** How far back one can go inside the page. Whoever has to sign in can only leave it. */
const steps = () => (ledgerUsable.value ? countOpenDialogs() + tabHistory.value.length - 1 : 0)

/** Back closes what was opened last, then returns through the tabs, and only then leaves the page. */
export function followBackButton({ on, add }: Disposables) {
  let place = placeInHistory()

  /** The browser asks the page first as long as its history holds an entry for each step. */
  function coverSteps() {
    while (place < steps()) history.pushState({ step: ++place }, '')
  }

  add(watch(steps, coverSteps, { immediate: true, flush: 'post' }))
  on(window, 'popstate', async () => {
    const wentBack = placeInHistory() < place
    place = placeInHistory()
    if (!wentBack) return
    // An entry stays behind when its dialog is closed by a button of its own.
    if (place >= steps()) return history.back()
    if (countOpenDialogs()) pressEscape()
    else returnToFormerTab()
    await nextTick()
    coverSteps()
  })
}

const placeInHistory = (): number => history.state?.step ?? 0
