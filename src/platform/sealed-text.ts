import { endOf } from './database-work'

// Keeps one text in a small database of its own, encrypted with a key that no script can take out of the browser.

interface Sealed {
  key: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

const DATABASE = 'cq_sealed_text'
const STORE = 'sealed'
const ONLY = 'text'
const CIPHER = 'AES-GCM'

/** The text written last, or the empty one. */
export async function readSealedText(): Promise<string> {
  const sealed = await withStore<Sealed | undefined>('readonly', (store) => store.get(ONLY))
  if (!sealed) return ''
  const { key, iv, data } = sealed
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: CIPHER, iv }, key, data))
}

export async function writeSealedText(text: string) {
  const key = await crypto.subtle.generateKey({ name: CIPHER, length: 256 }, false, ['encrypt', 'decrypt'])
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const data = await crypto.subtle.encrypt({ name: CIPHER, iv }, key, new TextEncoder().encode(text))
  const sealed: Sealed = { key, iv, data }
  await withStore('readwrite', (store) => store.put(sealed, ONLY))
}

export function removeSealedText() {
  indexedDB.deleteDatabase(DATABASE)
}

async function withStore<T>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest,
): Promise<T> {
  const opening = indexedDB.open(DATABASE, 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  // A sign-out deletes the database, and waits for nobody but those who still hold it open.
  database.onversionchange = () => database.close()
  try {
    const transaction = database.transaction(STORE, mode)
    const request = ask(transaction.objectStore(STORE))
    await endOf(transaction)
    return request.result
  } finally {
    database.close()
  }
}
