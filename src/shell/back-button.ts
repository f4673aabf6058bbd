import { computed, nextTick, watch } from 'vue'
import { appLocked } from '@/platform/app-lock'
import { androidBridge, askShell } from '@/platform/bridges'
import type { Disposables } from '@/platform/disposables'
import { countOpenDialogs, pressEscape } from '@/ui/dialogs/use-dialog-focus'
import { ledgerUsable } from './login-state'
import { formerTabs, returnToFormerTab } from './navigation'
import { followSwipes } from './swipe-back'

/** Some browsers go back by themselves when someone swipes. Heard of so close together, it is one step. */
const SAME_SWIPE = 800
let swipedAt = -Infinity
let returnedAt = -Infinity
const isSameSwipe = (steppedAt: number) => performance.now() - steppedAt < SAME_SWIPE

/** How far back one can go inside the page. Behind the lock, and without a ledger, there are no tabs to return to. */
const steps = computed(() => {
  const tabs = ledgerUsable.value && !appLocked.value ? formerTabs.value.length : 0
  return countOpenDialogs() + tabs
})

/**
 * Closes what was opened last, or else returns to the former tab. With nothing left to go back from it answers false:
 * then the page can be left.
 */
function goBack(): boolean {
  if (!steps.value) return false
  // Nobody sees what is open behind the lock. It stays, and the page with it.
  if (appLocked.value) return true
  if (countOpenDialogs()) pressEscape()
  else returnToFormerTab()
  return true
}

/** The button of the browser, the one of a phone and a swipe from the edge all go the same way back. */
export function followBackButton(scope: Disposables) {
  scope.expose(window, '__handleNativeBack', goBack)
  scope.add(watch(() => steps.value > 0, tellShell, { immediate: true }))
  followSwipes(scope, () => {
    if (!isSameSwipe(returnedAt) && goBack()) swipedAt = performance.now()
  })
  followHistory(scope)
}

function followHistory({ on, add }: Disposables) {
  let place = placeInHistory()
  rememberStep()

  function rememberStep() {
    history.replaceState({ ...history.state, step: place }, '')
  }

  /** The browser asks the page first as long as its history holds an entry for each step. */
  function coverSteps() {
    while (place < steps.value) history.pushState({ ...history.state, step: ++place }, '')
  }

  add(watch(steps, coverSteps, { immediate: true, flush: 'post' }))
  on(window, 'popstate', async () => {
    const former = place
    place = placeInHistory()
    // An address that somebody has typed is a new entry, and no step back.
    if (history.state?.step === undefined) {
      rememberStep()
      return coverSteps()
    }
    if (place >= former) return
    const isDone = isSameSwipe(swipedAt)
    // An entry stays behind when its dialog is closed by a button of its own.
    if (place >= steps.value) return isDone || history.back()
    // A new entry would not do: browsers pass over those that nobody has touched the page for.
    if (isDone || appLocked.value) return history.go(former - place)
    if (goBack()) returnedAt = performance.now()
    await nextTick()
    coverSteps()
  })
}

const tellShell = (canGoBack: boolean) => askShell(() => androidBridge()?.setCanGoBack?.(canGoBack))

const placeInHistory = (): number => history.state?.step ?? 0
