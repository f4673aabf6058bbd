import { Type, type Static, type TProperties } from 'typebox'
import { Id } from './fields'

// Devices of a book's members exchange drafts here that the server cannot read. Each request but for the questions bears
// the signature of the device that sends it: see `src/ledger/encrypted/signatures.ts`.

// One member more, and no signature would hold for those who read it.
const exactly = <Members extends TProperties>(members: Members) =>
  Type.Object(members, { additionalProperties: false })

/** Bytes in base64url: so many characters, the last of which is one of `last`. */
const bytes = (characters: number, last: string) =>
  Type.String({ pattern: `^[\\w-]{${characters - 1}}[${last}]$` })

const Signature = bytes(86, 'AQgw')
const Coordinate = bytes(43, 'AEIMQUYcgkosw048')
const Digest = Type.String({ pattern: '^[0-9a-f]{64}$' })

const EncryptionJwk = Type.Unsafe<JsonWebKey>(
  exactly({
    kty: Type.Literal('RSA'),
    alg: Type.Literal('RSA-OAEP-256'),
    // 2048 bits, the first of which is set.
    n: Type.String({ pattern: '^[g-z0-9_-][\\w-]{340}[AQgw]$' }),
    e: Type.Literal('AQAB'),
    ext: Type.Literal(true),
    key_ops: Type.Tuple([Type.Literal('encrypt')]),
  }),
)

const SigningJwk = Type.Unsafe<JsonWebKey>(
  exactly({
    kty: Type.Literal('EC'),
    crv: Type.Literal('P-256'),
    x: Coordinate,
    y: Coordinate,
    ext: Type.Literal(true),
    key_ops: Type.Tuple([Type.Literal('verify')]),
  }),
)

export type DeviceRegistration = Static<typeof DeviceRegistration>
export const DeviceRegistration = exactly({
  device_id: Id,
  name: Type.String({ minLength: 1, maxLength: 80 }),
  encryption_jwk: EncryptionJwk,
  signing_jwk: SigningJwk,
  signature: Signature,
})

/** Each change of the key begins a new epoch. */
const Epoch = Type.Integer({ minimum: 0, maximum: 2 ** 31 })

/** The owner's device gives a new key to the devices that it names, itself among them. */
export type KeyRotation = Static<typeof KeyRotation>
export const KeyRotation = exactly({
  device_id: Id,
  expected_epoch: Epoch,
  epoch: Epoch,
  membership_digest: Digest,
  grants: Type.Array(exactly({ device_id: Id, wrapped_key: bytes(342, 'AQgw') }), { minItems: 1 }),
  signature: Signature,
})

export type DeviceRevocation = Static<typeof DeviceRevocation>
export const DeviceRevocation = exactly({
  device_id: Id,
  target_device_id: Id,
  expected_epoch: Epoch,
  signature: Signature,
})

/** A draft that only devices with the key of its epoch can read. */
export type EncryptedDraftPacket = Static<typeof EncryptedDraftPacket>
export const EncryptedDraftPacket = exactly({
  mutation_id: Id,
  entity_id: Id,
  device_id: Id,
  epoch: Epoch,
  membership_digest: Digest,
  nonce: Type.String({ pattern: '^[\\w-]{16}$' }),
  ciphertext: Type.String({ pattern: '^[\\w-]+$' }),
  signature: Signature,
})

export interface PacketStored {
  book_id: string
  seq: number
}

/** Which of the asker's devices it is for. */
export type StateQuestion = Static<typeof StateQuestion>
export const StateQuestion = Type.Object({ device_id: Id })

export type PacketsQuestion = Static<typeof PacketsQuestion>
export const PacketsQuestion = Type.Object({
  device_id: Id,
  since_seq: Type.Integer({ minimum: 0 }),
  limit: Type.Integer({ minimum: 1, maximum: 100 }),
})

export interface PacketsPage {
  book_id: string
  /** In the order in which they arrived. */
  packets: ServedPacket[]
  has_more: boolean
}

export interface ServedPacket extends EncryptedDraftPacket {
  seq: number
  /** Of the device that sent it. */
  signing_jwk: JsonWebKey
}

/** The encrypted area of a book, as one device of one member sees it. */
export interface EncryptedBookState {
  book_id: string
  /** 0 until the owner has switched the area on. */
  epoch: number
  /** Whether the asker owns the book. */
  owner: boolean
  /** Whether the device may use the key of this epoch. */
  approved: boolean
  /** Somebody who has the key should have it no longer: nobody sends until the owner has changed it. */
  rotation_required: boolean
  /** Another text as soon as the key belongs to others. It is compared, never interpreted. */
  membership_digest: string
  devices: ListedDevice[]
  /** The keys that this device was given, each encrypted for it alone. */
  envelopes: KeyEnvelope[]
}

export interface ListedDevice {
  device_id: string
  name: string
  user_id: string
  fingerprint: string
  encryption_jwk: JsonWebKey
  signing_jwk: JsonWebKey
}

export interface KeyEnvelope {
  epoch: number
  wrapped_key: string
}
