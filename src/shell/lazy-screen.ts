import { defineAsyncComponent, h, type Component } from 'vue'
import ScreenWaiting from './ScreenWaiting.vue'
import { closeAllLayers, forgetLayer, selectTab, type LayerKey } from './navigation'

type ScreenModule = { default: Component }

const MOST_RETRIES = 2

/**
 * A screen that is loaded when it is first shown. `key` names its layer; a tab has none.
 */
export function defineLazyModal(load: () => Promise<ScreenModule>, key?: LayerKey): Component {
  let failure: unknown

  function leave() {
    if (key) forgetLayer(key)
    closeAllLayers()
    if (!key) selectTab('detail')
  }

  return defineAsyncComponent({
    loader: async () => {
      try {
        return await (failure ? loadAfresh(failure, load) : load())
      } catch (error) {
        failure = error
        throw error
      }
    },
    loadingComponent: (props) => h(ScreenWaiting, { ...props, onLeave: leave }),
    errorComponent: (props) => h(ScreenWaiting, { ...props, failed: true, onLeave: leave }),
    delay: 120,
    timeout: 20_000,
    onError: (_error, retry, fail, attempts) =>
      navigator.onLine && attempts <= MOST_RETRIES ? retry() : fail(),
  })
}

let freshness = 0

/** Some browsers remember that a module failed to load and never ask for its address again: a new address helps. */
async function loadAfresh(failure: unknown, load: () => Promise<ScreenModule>): Promise<ScreenModule> {
  const address = /https?:\/\/\S+\.js/.exec(String(failure))?.[0]
  if (!address) return load()
  const module = await import(/* @vite-ignore */ `${address}?again=${Date.now()}-${++freshness}`)
  return module.default ? module : load()
}
