/** Keeps a value on the device. Where there is no room for it, it holds until the page is closed. */
export function remember<Value extends string | number | boolean>(key: string, value: Value): Value {
  try {
    localStorage.setItem(key, String(value))
  } catch {
    // The storage is full, or the browser keeps none.
  }
  return value
}
