import { base64UrlDecode, base64UrlEncode } from '@/base/base64'
import { canonicalBytes } from './canonical-bytes'

/** What a signature is for. It is signed too, so nobody can use the signature for another deed, person or book. */
export type Purpose =
  { op: 'REGISTER'; user_id: string } | { op: 'ROTATE' | 'REVOKE' | 'PACKET'; book_id: string }

const ECDSA = { name: 'ECDSA', hash: 'SHA-256' }

/** Gives what is sent together with the signature that covers all of it. */
export async function sign<Content extends object>(
  signingPrivate: CryptoKey,
  purpose: Purpose,
  content: Content,
): Promise<Content & { signature: string }> {
  const signature = await crypto.subtle.sign(
    ECDSA,
    signingPrivate,
    canonicalBytes({ ...content, ...purpose }),
  )
  return { ...content, signature: base64UrlEncode(new Uint8Array(signature)) }
}

/** Whether all of `sent` is as the device with this key has signed it, for this purpose. */
export async function isSigned(
  { signature, ...content }: { signature: string },
  purpose: Purpose,
  signingJwk: JsonWebKey,
): Promise<boolean> {
  try {
    const curve = { name: 'ECDSA', namedCurve: 'P-256' }
    const key = await crypto.subtle.importKey('jwk', signingJwk, curve, false, ['verify'])
    const signed = canonicalBytes({ ...content, ...purpose })
    return await crypto.subtle.verify(ECDSA, key, base64UrlDecode(signature), signed)
  } catch {
    // It is no key at all, or no signature.
    return false
  }
}
