import { base64UrlDecode, base64UrlEncode } from '@/base/base64'
import { Failure } from '@/base/failure'
import type { KeyEnvelope } from '@/protocol/encrypted'

// Each epoch of a book has a key of its own. It travels in an envelope for each device, and is open in memory alone.

export interface EpochKey extends KeyEnvelope {
  key: CryptoKey
}

const KEY_BYTES = 32
const RSA = { name: 'RSA-OAEP', hash: 'SHA-256' }

const UNSOUND = '密钥信封格式错误'

/** Opens the envelopes that are not among the keys in hand. */
export const openEnvelopes = (envelopes: KeyEnvelope[], privateKey: CryptoKey, inHand: EpochKey[]) =>
  Promise.all(
    envelopes.map(async (envelope): Promise<EpochKey> => {
      const known = inHand.find(({ wrapped_key }) => wrapped_key === envelope.wrapped_key)
      // An old key does not come back under the name of a new one.
      if (known && known.epoch !== envelope.epoch) throw new Failure(UNSOUND)
      return known ?? { ...envelope, key: await openEnvelope(envelope, privateKey) }
    }),
  )

async function openEnvelope({ wrapped_key }: KeyEnvelope, privateKey: CryptoKey): Promise<CryptoKey> {
  const bytes = new Uint8Array(await crypto.subtle.decrypt(RSA, privateKey, base64UrlDecode(wrapped_key)))
  try {
    if (bytes.length !== KEY_BYTES) throw new Failure(UNSOUND)
    return await crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt'])
  } finally {
    bytes.fill(0)
  }
}

interface Recipient {
  device_id: string
  encryption_jwk: JsonWebKey
}

/** Makes a new key, and puts it into an envelope for each of the devices. */
export async function makeGrants(recipients: Recipient[]) {
  const bytes = crypto.getRandomValues(new Uint8Array(KEY_BYTES))
  try {
    return await Promise.all(
      recipients.map(async ({ device_id, encryption_jwk }) => {
        const publicKey = await crypto.subtle.importKey('jwk', encryption_jwk, RSA, false, ['encrypt'])
        const wrapped = await crypto.subtle.encrypt(RSA, publicKey, bytes)
        return { device_id, wrapped_key: base64UrlEncode(new Uint8Array(wrapped)) }
      }),
    )
  } finally {
    bytes.fill(0)
  }
}
