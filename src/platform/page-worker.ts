import { announce } from './events'
import { WEB_ENTRY_ID, isNativeShell } from './run-mode'

/** Lets the page start without a network from the next time on. */
export function registerPageWorker() {
  if (!window.isSecureContext || !('serviceWorker' in navigator) || isNativeShell() || WEB_ENTRY_ID) return
  if (document.readyState === 'complete') void register()
  else window.addEventListener('load', register, { once: true })
}

const register = () =>
  navigator.serviceWorker
    .register('/sw.js', { updateViaCache: 'none' })
    .then(connectServiceWorker)
    .catch((error) => console.warn('[OfflineShell] 离线页面暂未缓存，将在下次启动重试:', error))

/** Tells the worker which release this page runs, and hears from it whether a newer one has come. */
export function connectServiceWorker(registration: ServiceWorkerRegistration) {
  const workers = navigator.serviceWorker
  // A page that was on its way while the worker started belongs to nobody yet, and asks to be taken along.
  const introduce = () =>
    (workers.controller ?? registration.active)?.postMessage({
      type: 'coinquill:client-entry',
      entry: import.meta.url,
    })

  workers.addEventListener('controllerchange', introduce)
  workers.addEventListener('message', ({ source, data }) => {
    if (!source || source !== workers.controller) return
    if (data?.type === 'coinquill:shell-active') introduce()
    if (data?.type === 'coinquill:shell-version' && data.current === false)
      announce('coinquill:update-available')
  })
  introduce()
  registration.update().catch(() => {})
}

/** In bytes: files of former releases that no open page runs, and pictures that come again when they are looked at. */
export interface SpareFiles {
  releases: number
  pictures: number
}

const LONGEST_MEASURE = 10_000

/** Asks the worker what it could do without; with `free` it lets go of it. Nothing when there is no worker to ask. */
export function measureSpareFiles(free = false): Promise<SpareFiles | undefined> {
  const worker = navigator.serviceWorker?.controller
  if (!worker) return Promise.resolve(undefined)
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
    setTimeout(() => resolve(undefined), LONGEST_MEASURE)
    worker.postMessage({ type: 'coinquill:spare-files', free }, [port2])
  }).finally(() => port1.close()) as Promise<SpareFiles | undefined>
}
