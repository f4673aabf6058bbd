/** Announces something on the window, for whoever listens. */
export function announce(name: string, detail?: unknown) {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** Listens on the window; the result stops it. */
export function listen(name: string, handler: (event: CustomEvent) => void): () => void {
  window.addEventListener(name, handler as EventListener)
  return () => window.removeEventListener(name, handler as EventListener)
}
