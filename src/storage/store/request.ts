/** Turns a database request into a promise. When nobody waits for it any more, its failure is the transaction's alone. */
export function answer<T>(request: IDBRequest<T>): Promise<T> {
  const result = new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
  result.catch(() => {})
  return result
}
