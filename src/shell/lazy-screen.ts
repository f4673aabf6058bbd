import { defineAsyncComponent, defineComponent, h, ref, Transition, type Component } from 'vue'
import { nextTurn } from '@/base/slices'
import { announce } from '@/platform/events'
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
  loadOnDemand(load, {
    onBack() {
      closeAllLayers()
      selectTab('detail')
    },
  }).screen

/**
 * A sheet or dialog with `v-model`. It is loaded when it is first opened, lives while it is open, begins anew with each
 * opening, and fades away.
 */
export const defineLazyModal = <Screen extends Component>(load: Load<Screen>) => defineLazyLayer(load, false)

/** A page lives like a dialog, and begins anew in each book if it is about one. It closes when it says `back`. */
export const defineLazyPage = <Screen extends Component>(load: Load<Screen>, isForAllBooks = false) =>
  defineLazyLayer(load, true, isForAllBooks)

/** `prepare` loads it before anybody asks for it. */
function defineLazyLayer<Screen extends Component>(
  load: Load<Screen>,
  isPage: boolean,
  isForAllBooks = false,
) {
  const { screen, prepare } = loadOnDemand(load)
  const bookId = live(() => (isForAllBooks ? undefined : getActiveBookId()))
  const layer = defineComponent({
    inheritAttrs: false,
    props: { modelValue: Boolean },
    emits: ['update:modelValue'],
    setup(props, { attrs, emit }) {
      const { zIndex } = keepPlace(() => props.modelValue)
      const close = () => emit('update:modelValue', false)
      const wire = () =>
        isPage ? { key: bookId.value, onBack: close } : { modelValue: true, 'onUpdate:modelValue': close }
      const draw = () =>
        props.modelValue &&
        h('div', { class: 'relative', style: { zIndex: zIndex.value } }, h(screen, { ...attrs, ...wire() }))
      return isPage ? draw : () => h(Transition, { name: 'layer' }, draw)
    },
  })
  return Object.assign(layer as unknown as Screen, { prepare })
}

/** A part that works unseen. */
export const defineLazyHelper = <Helper extends Component>(load: Load<Helper>) =>
  defineAsyncComponent(() => loadHelper(load, 'default'))

/**
 * What a file exports by that name. Nobody could ask again for something that works unseen, so it is tried until it is
 * there.
 */
export async function loadHelper<File extends object, Name extends keyof File>(
  load: () => Promise<File>,
  name: Name,
): Promise<File[Name]> {
  const loadFile = persistent(load, name)
  // Asking for its many files takes an old phone a while: whatever is seen comes first.
  await nextTurn()
  for (;;) {
    try {
      return (await loadFile())[name]
    } catch {
      await new Promise((resolve) => setTimeout(resolve, NEXT_TRY_AFTER))
    }
  }
}

/**
 * Whoever can't wait for a screen leaves it as they would leave itself. `waiting` stands in its place, and knows by `failed`,
 * and by `outdated` when the server has a newer release, in which the screen has another address.
 */
export function loadOnDemand<Screen extends Component>(
  load: Load<Screen>,
  wiring = {},
  waiting: Component = ScreenWaiting,
) {
  const loader = persistent(load, 'default')
  const outdated = ref(false)
  const screen = defineAsyncComponent({
    loader,
    loadingComponent: (props) => h(waiting, { ...props, ...wiring }),
    errorComponent: (props) => h(waiting, { ...props, ...wiring, failed: true, outdated: outdated.value }),
    delay: 120,
    timeout: 20_000,
    async onError(error, retry, fail, attempts) {
      if (navigator.onLine && attempts <= MOST_RETRIES) return retry()
      outdated.value = await isGone(addressOf(error, load))
      if (outdated.value) announce('coinquill:update-available')
      fail()
    },
  })
  return { screen, prepare: () => loader().catch(() => {}) }
}

/** Can be called again after a failure. The file is known by the name of something that it exports. */
function persistent<File extends object>(load: () => Promise<File>, name: keyof File) {
  let failure: unknown
  return async () => {
    try {
      return await (failure ? loadAfresh(failure, load, name) : load())
    } catch (error) {
      failure = error
      throw error
    }
  }
}

let freshness = 0

/** Some browsers remember that a module failed to load and never ask for its address again: a new address helps. */
async function loadAfresh<File extends object>(
  failure: unknown,
  load: () => Promise<File>,
  name: keyof File,
): Promise<File> {
  const address = addressOf(failure, load)
  if (!address) return load()
  const module = await import(/* @vite-ignore */ `${address}?again=${Date.now()}-${++freshness}`)
  return module[name] ? module : load()
}

async function isGone(address?: string): Promise<boolean> {
  const reply = address && (await fetch(address, { method: 'HEAD' }).catch(() => undefined))
  return Boolean(reply && reply.status === 404)
}

/** Safari's failure does not name the file: it stands in the function that loads it, seen from this one. */
const addressOf = (failure: unknown, load: () => unknown) =>
  addressIn(String(failure)) ?? addressIn(String(load))

function addressIn(text: string): string | undefined {
  const named = /(?:import\(["'`]|(?=https?:))(\S+?\.js)/.exec(text)?.[1]
  return named && new URL(named, import.meta.url).href
}
