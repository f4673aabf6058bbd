/*
 * Plays a passkey in software, so that tests can register and sign in without a real device. Each
 * call makes one key pair and keeps the private half to itself; `register` hands out the public
 * half, and `prove` signs later challenges with the same key. Both build their answers from the
 * options the server sent and return its `challenge_id` unchanged.
 */
import { isoCBOR } from '@simplewebauthn/server/helpers'
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto'

interface Options {
  challenge_id: string
  publicKey: { challenge: string }
}

const PRESENT = 1
const VERIFIED = 4
const HAS_KEY = 64

/** Makes one passkey and signs with it, as a phone does for the page at `origin`. */
export function createAuthenticator(id = randomBytes(16).toString('base64url')) {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const { x = '', y = '' } = publicKey.export({ format: 'jwk' })
  // The public key in the numbered map form that WebAuthn expects, with both coordinates as raw
  // bytes instead of the base64url text of the JWK.
  const key = isoCBOR.encode(
    new Map<number, number | Uint8Array>([
      [1, 2],
      [3, -7],
      [-1, 1],
      [-2, readBytes(x)],
      [-3, readBytes(y)],
    ]),
  )

  const common = { id, rawId: id, type: 'public-key', clientExtensionResults: {} }

  /** Answers the options of a registration. */
  function register(
    { challenge_id, publicKey: { challenge } }: Options,
    origin: string,
    isVerified = true,
    certificate?: Uint8Array,
  ) {
    const credentialId = Buffer.from(id, 'base64url')
    // The length takes two bytes, and the first is fixed at 0, so an id may have at most 255
    // bytes. The default one has 16.
    const length = Buffer.from([0, credentialId.length])
    const authData = Buffer.concat([
      authenticatorData(origin, HAS_KEY, isVerified),
      Buffer.alloc(16),
      length,
      credentialId,
      key,
    ])
    // With a certificate the statement lists it under `x5c`; without one, `new Map(undefined)`
    // leaves the statement empty, as the format 'none' wants it.
    const attestation = new Map<string, string | Uint8Array | Map<string, Uint8Array[]>>([
      ['fmt', certificate ? 'apple' : 'none'],
      ['attStmt', new Map(certificate && [['x5c', [certificate]]])],
      ['authData', new Uint8Array(authData)],
    ])
    const response = {
      clientDataJSON: clientData('webauthn.create', challenge, origin).toString('base64url'),
      attestationObject: Buffer.from(isoCBOR.encode(attestation)).toString('base64url'),
      transports: ['internal'],
    }
    return { challenge_id, credential: { ...common, response } }
  }

  /** Answers the options of an authentication. */
  function prove({ challenge_id, publicKey: { challenge } }: Options, origin: string, isVerified = true) {
    // The bytes that are signed must be the very bytes that are sent, so the client data is built
    // once and used for both.
    const client = clientData('webauthn.get', challenge, origin)
    const data = authenticatorData(origin, 0, isVerified)
    // What gets signed is the authenticator data followed by the hash of the client data; `sign`
    // then hashes this whole once more.
    const signed = Buffer.concat([data, createHash('sha256').update(client).digest()])
    const response = {
      clientDataJSON: client.toString('base64url'),
      authenticatorData: data.toString('base64url'),
      signature: sign('sha256', signed, privateKey).toString('base64url'),
      userHandle: null,
    }
    return { challenge_id, credential: { ...common, response } }
  }

  return { id, key: Buffer.from(key), register, prove }
}

const readBytes = (text: string) => new Uint8Array(Buffer.from(text, 'base64url'))

const clientData = (type: string, challenge: string, origin: string) =>
  Buffer.from(JSON.stringify({ type, challenge, origin, crossOrigin: false }))

function authenticatorData(origin: string, flags: number, isVerified: boolean): Buffer {
  // Just the host name goes into the hash, so scheme and port of the origin make no difference
  // here.
  const host = createHash('sha256').update(new URL(origin).hostname).digest()
  // The flags are joined bit by bit: a verified registration gives 64 | 1 | 4 = 69, an unverified
  // sign-in 1. The four bytes behind them are the signature counter, which stays at 0.
  return Buffer.concat([host, Buffer.from([flags | PRESENT | (isVerified ? VERIFIED : 0)]), Buffer.alloc(4)])
}
