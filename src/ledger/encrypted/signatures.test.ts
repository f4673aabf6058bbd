import { createHash, verify } from 'node:crypto'
import { expect, test } from 'vitest'
import { createDeviceKeys, fingerprintOf } from './device-keys'
import { isSigned, sign } from './signatures'

const { signingPrivate, signingJwk, encryptionJwk } = await createDeviceKeys()

test('devices sign what they send in one fixed form', async () => {
  const content = { target_device_id: 'b', device_id: 'a', expected_epoch: 1 }
  const sent = await sign(signingPrivate, { op: 'REVOKE', book_id: '家' }, content)
  expect(sent).toEqual({ ...content, signature: expect.stringMatching(/^[\w-]{86}$/) })

  const form = '{"book_id":"家","device_id":"a","expected_epoch":1,"op":"REVOKE","target_device_id":"b"}'
  const key = { key: { ...signingJwk }, format: 'jwk', dsaEncoding: 'ieee-p1363' } as const
  expect(verify('sha256', Buffer.from(form), key, Buffer.from(sent.signature, 'base64url'))).toBe(true)

  const { n, x, y } = { ...encryptionJwk, ...signingJwk }
  const rsa = `{"alg":"RSA-OAEP-256","e":"AQAB","ext":true,"key_ops":["encrypt"],"kty":"RSA","n":"${n}"}`
  const ec = `{"crv":"P-256","ext":true,"key_ops":["verify"],"kty":"EC","x":"${x}","y":"${y}"}`
  const digest = createHash('sha256').update(`{"encryption_jwk":${rsa},"signing_jwk":${ec}}`).digest('hex')
  expect(await fingerprintOf({ signing_jwk: signingJwk, encryption_jwk: encryptionJwk })).toBe(digest)
})

test('a signature holds for all that was sent, its purpose and its device, and for nothing else', async () => {
  const purpose = { op: 'PACKET', book_id: 'home' } as const
  const sent = await sign(signingPrivate, purpose, { ciphertext: 'x' })
  const other = await createDeviceKeys()
  expect(await isSigned(sent, purpose, signingJwk)).toBe(true)
  const attempts = [
    isSigned({ ...sent, ciphertext: 'y' } as typeof sent, purpose, signingJwk),
    isSigned({ ...sent, more: 1 } as typeof sent, purpose, signingJwk),
    isSigned(sent, { ...purpose, book_id: 'work' }, signingJwk),
    isSigned(sent, { ...purpose, op: 'ROTATE' }, signingJwk),
    isSigned(sent, purpose, other.signingJwk),
    isSigned(sent, purpose, {}),
    isSigned({ ...sent, signature: '?' }, purpose, signingJwk),
  ]
  expect(await Promise.all(attempts)).toEqual(attempts.map(() => false))
})
