/** Lets one page at a time do work of this name. A page from an insecure address has no locks and must do without. */
export async function withPageLock<T>(name: string, work: () => Promise<T> | T): Promise<T> {
  return await (navigator.locks ? navigator.locks.request(name, work) : work())
}
