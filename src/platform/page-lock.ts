/** Keeps a lock for as long as this page lives, beside other pages that keep it, too. */
export const keepPageLock = (name: string) =>
  new Promise<void>((resolve) => {
    if (!navigator.locks) return resolve()
    void navigator.locks.request(name, { mode: 'shared' }, () => {
      resolve()
      return new Promise(() => {})
    })
  })

/** Does the work unless a page keeps the lock. */
export async function unlessPageLocked(name: string, work: () => Promise<void>) {
  await navigator.locks?.request(name, { ifAvailable: true }, (lock) => (lock ? work() : undefined))
}

/** Lets one page at a time do work of this name. A page from an insecure address has no locks and must do without. */
export async function withPageLock<T>(name: string, work: () => Promise<T> | T): Promise<T> {
  return await (navigator.locks ? navigator.locks.request(name, work) : work())
}
