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
  const entry = document.querySelector<HTMLScriptElement>('script[type="module"][src]')?.src ?? ''
  const introduce = () => workers.controller?.postMessage({ type: 'coinquill:client-entry', entry })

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
