/** Asks the browser to keep the ledger also when it needs room. */
export async function requestPersistentStorage(): Promise<boolean> {
  try {
    const persisted = await navigator.storage.persist()
    localStorage.setItem('cq_storage_persisted', String(persisted))
    return persisted
  } catch {
    // Not every browser has somebody to ask.
    return false
  }
}
