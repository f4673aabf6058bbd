/** What found no room in the storage: it holds until the page is closed. */
const unstored = new Map<string, string>()

/** Keeps a value on the device, as well as it can. */
export function remember<Value extends string | number | boolean>(key: string, value: Value): Value {
  const text = String(value)
  try {
    localStorage.setItem(key, text)
    unstored.delete(key)
  } catch {
    unstored.set(key, text)
  }
  return value
}

export const recall = (key: string) => unstored.get(key) ?? localStorage.getItem(key)

/** What another page has stored meanwhile counts more than what found no room here. */
export function recallAnew(key: string) {
  unstored.delete(key)
  return localStorage.getItem(key)
}
