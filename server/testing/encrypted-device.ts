import { randomBytes, randomUUID } from 'node:crypto'
import { createDeviceKeys } from '@/ledger/encrypted/device-keys'
import { sign, type Purpose } from '@/ledger/encrypted/signatures'
import type { EncryptedBookState } from '@/protocol/encrypted'

/** What a device has to know of an area to act there. */
type Seen = Pick<EncryptedBookState, 'book_id' | 'epoch' | 'membership_digest'>

const bytes = (length: number) => randomBytes(length).toString('base64url')

/** Makes the keys of someone's device, and signs with them whatever it sends. What it encrypts is noise. */
export async function createEncryptedDevice(user_id: string, device_id: string = randomUUID()) {
  const { signingPrivate, encryptionJwk, signingJwk } = await createDeviceKeys()
  const signed = <Content extends object>(purpose: Purpose, content: Content) =>
    sign(signingPrivate, purpose, { device_id, ...content })

  return {
    id: device_id,
    signed,
    register: (name = '本机加密设备') =>
      signed({ op: 'REGISTER', user_id }, { name, encryption_jwk: encryptionJwk, signing_jwk: signingJwk }),
    /** Gives the next key to these devices. */
    rotate: ({ book_id, epoch, membership_digest }: Seen, devices: string[], more: object = {}) =>
      signed(
        { op: 'ROTATE', book_id },
        {
          expected_epoch: epoch,
          epoch: epoch + 1,
          membership_digest,
          grants: devices.map((id) => ({ device_id: id, wrapped_key: bytes(256) })),
          ...more,
        },
      ),
    revoke: ({ book_id, epoch }: Seen, target_device_id: string) =>
      signed({ op: 'REVOKE', book_id }, { target_device_id, expected_epoch: epoch }),
    write: ({ book_id, epoch, membership_digest }: Seen, ciphertext = bytes(100)) =>
      signed(
        { op: 'PACKET', book_id },
        {
          mutation_id: randomUUID(),
          entity_id: randomUUID(),
          epoch,
          membership_digest,
          nonce: bytes(12),
          ciphertext,
        },
      ),
  }
}
