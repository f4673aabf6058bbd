import { sha256 } from '@/base/sha256'
import { canonicalBytes } from './canonical-bytes'

/** What others know of a device: the key to send it secrets, and the one to check its signatures with. */
export interface PublicKeys {
  encryption_jwk: JsonWebKey
  signing_jwk: JsonWebKey
}

/** The private keys can be used, but nobody can read them out. */
export async function createDeviceKeys() {
  const rsa = {
    name: 'RSA-OAEP',
    hash: 'SHA-256',
    modulusLength: 2048,
    publicExponent: Uint8Array.of(1, 0, 1),
  }
  const [encryption, signing] = await Promise.all([
    crypto.subtle.generateKey(rsa, false, ['encrypt', 'decrypt']),
    crypto.subtle.generateKey({ name: 'ECDSA', namedCurve: 'P-256' }, false, ['sign', 'verify']),
  ])
  const [encryptionJwk, signingJwk] = await Promise.all(
    [encryption, signing].map(({ publicKey }) => crypto.subtle.exportKey('jwk', publicKey)),
  )
  return {
    encryptionPrivate: encryption.privateKey,
    signingPrivate: signing.privateKey,
    encryptionJwk: encryptionJwk!,
    signingJwk: withoutAlgorithm(signingJwk!),
  }
}

/** Firefox also names the algorithm of a signing key. Other browsers don't, and all must write the same key alike. */
export const withoutAlgorithm = ({ alg: _alg, ...key }: JsonWebKey): JsonWebKey => key

/** People compare it to know that a device is the one they mean. */
export const fingerprintOf = ({ encryption_jwk, signing_jwk }: PublicKeys) =>
  sha256(canonicalBytes({ encryption_jwk, signing_jwk }))
