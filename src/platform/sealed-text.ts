import { answer, smallDatabase } from './database'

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

const inDatabase = smallDatabase(DATABASE, { [STORE]: {} })

/** The text written last, or the empty one. */
export async function readSealedText(): Promise<string> {
  const sealed = await inDatabase('readonly', (transaction) =>
    answer<Sealed | undefined>(transaction.objectStore(STORE).get(ONLY)),
  )
  if (!sealed) return ''
  const { key, iv, data } = sealed
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: CIPHER, iv }, key, data))
}

export async function writeSealedText(text: string) {
  const key = await crypto.subtle.generateKey({ name: CIPHER, length: 256 }, false, ['encrypt', 'decrypt'])
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const data = await crypto.subtle.encrypt({ name: CIPHER, iv }, key, new TextEncoder().encode(text))
  const sealed: Sealed = { key, iv, data }
  await inDatabase('readwrite', (transaction) => void transaction.objectStore(STORE).put(sealed, ONLY))
}

export function removeSealedText() {
  indexedDB.deleteDatabase(DATABASE)
}
