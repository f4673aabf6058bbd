/** Keeps what a component has started, so that all of it ends together. After `dispose` nothing new starts. */
export function createDisposables() {
  const undoings = new Set<() => void>()
  let disposed = false

  function add(undo: () => void) {
    if (disposed) undo()
    else undoings.add(undo)
    return undo
  }

  function on(
    target: EventTarget,
    event: string,
    handler: (event: any) => void,
    options?: AddEventListenerOptions,
  ) {
    if (disposed) return
    target.addEventListener(event, handler, options)
    add(() => target.removeEventListener(event, handler, options))
  }

  function timeout(run: () => void, ms: number) {
    if (disposed) return undefined
    const id = setTimeout(() => {
      undoings.delete(cancel)
      run()
    }, ms)
    const cancel = add(() => clearTimeout(id))
    return id
  }

  function interval(run: () => void, ms: number) {
    if (disposed) return undefined
    const id = setInterval(run, ms)
    add(() => clearInterval(id))
    return id
  }

  /** Puts a member on an object that others see, and later restores what stood there, unless someone replaced it. */
  function expose<T extends object, K extends keyof T>(object: T, key: K, value: T[K]) {
    if (disposed) return
    const existed = key in object
    const former = object[key]
    object[key] = value
    add(() => {
      if (object[key] !== value) return
      if (existed) object[key] = former
      else delete object[key]
    })
  }

  function dispose() {
    disposed = true
    const kept = [...undoings]
    undoings.clear()
    for (const undo of kept) undo()
  }

  return { add, on, timeout, interval, expose, dispose }
}

export type Disposables = ReturnType<typeof createDisposables>
