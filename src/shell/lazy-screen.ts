import { defineAsyncComponent, defineComponent, h, ref, type Component } from 'vue'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { keepPlace } from '@/ui/dialogs/open-layers'
import ScreenWaiting from './ScreenWaiting.vue'
import { closeAllLayers, selectTab } from './navigation'

export type Load<Screen> = () => Promise<{ default: Screen }>

const MOST_RETRIES = 2
const NEXT_TRY_AFTER = 5_000

/** A tab that is loaded when it is first shown. */
export const defineLazyTab = <Screen extends Component>(load: Load<Screen>) =>
  loadOnDemand(load, () => {
    closeAllLayers()
    selectTab('detail')
  }).screen

/**
 * A page or dialog that is loaded when it is first opened. From then on it stays, and keeps what was chosen in it.
 * `prepare` loads it before anybody asks for it.
 */
export function defineLazyModal<Screen extends Component>(load: Load<Screen>) {
  const { screen, isLoaded, prepare } = loadOnDemand(load, closeAllLayers)
  const modal = defineComponent({
    inheritAttrs: false,
    props: { modelValue: { type: Boolean, default: false } },
    setup(props, { attrs }) {
      const { zIndex } = keepPlace(() => props.modelValue)
      return () =>
        (props.modelValue || isLoaded.value) &&
        h('div', { class: 'relative', style: { zIndex: zIndex.value } }, h(screen, { ...attrs, ...props }))
    },
  })
  return Object.assign(modal as unknown as Screen, { prepare })
}

/** A page that begins anew with each opening, and in each book. It closes when it says `back`. */
export function defineLazyPage<Screen extends Component>(load: Load<Screen>) {
  const { screen, prepare } = loadOnDemand(load, closeAllLayers)
  const bookId = live(getActiveBookId)
  const page = defineComponent({
    inheritAttrs: false,
    props: { modelValue: { type: Boolean, default: false } },
    emits: ['update:modelValue'],
    setup(props, { attrs, emit }) {
      const { zIndex } = keepPlace(() => props.modelValue)
      const onBack = () => emit('update:modelValue', false)
      return () =>
        props.modelValue &&
        h(
          'div',
          { class: 'relative', style: { zIndex: zIndex.value } },
          h(screen, { ...attrs, key: bookId.value, onBack }),
        )
    },
  })
  return Object.assign(page as unknown as Screen, { prepare })
}

/** A part that works unseen. Nobody could ask for it again, so it is tried until it is there. */
export const defineLazyHelper = <Helper extends Component>(load: Load<Helper>) =>
  defineAsyncComponent({
    loader: persistent(load),
    onError: (_error, retry) => setTimeout(retry, NEXT_TRY_AFTER),
  })

function loadOnDemand<Screen extends Component>(load: Load<Screen>, leave: () => void) {
  const isLoaded = ref(false)
  const loadScreen = persistent(load)

  async function loader() {
    const module = await loadScreen()
    isLoaded.value = true
    return module
  }

  const screen = defineAsyncComponent({
    loader,
    loadingComponent: (props) => h(ScreenWaiting, { ...props, onLeave: leave }),
    errorComponent: (props) => h(ScreenWaiting, { ...props, failed: true, onLeave: leave }),
    delay: 120,
    timeout: 20_000,
    onError: (_error, retry, fail, attempts) =>
      navigator.onLine && attempts <= MOST_RETRIES ? retry() : fail(),
  })
  return { screen, isLoaded, prepare: () => loader().catch(() => {}) }
}

/** Can be called again after a failure. */
function persistent<Screen>(load: Load<Screen>): Load<Screen> {
  let failure: unknown
  return async () => {
    try {
      return await (failure ? loadAfresh(failure, load) : load())
    } catch (error) {
      failure = error
      throw error
    }
  }
}

let freshness = 0

/** Some browsers remember that a module failed to load and never ask for its address again: a new address helps. */
async function loadAfresh<Screen>(failure: unknown, load: Load<Screen>): Promise<{ default: Screen }> {
  const address = addressIn(String(failure)) ?? addressIn(String(load))
  if (!address) return load()
  const module = await import(/* @vite-ignore */ `${address}?again=${Date.now()}-${++freshness}`)
  return module.default ? module : load()
}

/** Safari's failure does not name the file: it stands in the function that loads it, seen from this one. */
function addressIn(text: string): string | undefined {
  const named = /(?:import\(["'`]|(?=https?:))(\S+?\.js)/.exec(text)?.[1]
  return named && new URL(named, import.meta.url).href
}
