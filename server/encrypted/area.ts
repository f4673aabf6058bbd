import type { EncryptedBookState, KeyEnvelope, ListedDevice } from '@/protocol/encrypted'
import type { Database } from '../database/database'
import { digestOf } from '../requests/digest'
import type { Membership } from '../requests/membership'

interface Participant extends Omit<ListedDevice, 'encryption_jwk' | 'signing_jwk'> {
  encryption_jwk: string
  signing_jwk: string
  epoch: number
  is_revoked: 0 | 1
  is_member: 0 | 1
}

/** The devices of a book, and how it stands with its key. */
export function readArea(database: Database, bookId: string) {
  // The devices of one person stand together.
  const participants = database.all<Participant>(
    `SELECT device_id, name, user_id, fingerprint, encryption_jwk, signing_jwk, epoch, is_revoked,
       left_at IS NULL AS is_member
     FROM encrypted_participants JOIN encrypted_devices ON id = device_id JOIN members USING (book_id, user_id)
     WHERE book_id = ? ORDER BY user_id, device_id`,
    bookId,
  )
  const epoch = Math.max(0, ...participants.map((device) => device.epoch))
  // A device that never got the key changes nothing for the others.
  const holders = participants.filter((device) => epoch && device.epoch === epoch)
  const trusted = holders.filter(({ is_revoked, is_member }) => is_member && !is_revoked)
  const idsOf = (devices: Participant[]) => devices.map(({ device_id }) => device_id)
  return {
    epoch,
    membership_digest: digestOf(JSON.stringify([epoch, idsOf(holders), idsOf(trusted)])),
    rotation_required: trusted.length < holders.length,
    devices: participants.filter(({ is_member }) => is_member),
    isApproved: (deviceId: string) => idsOf(trusted).includes(deviceId),
    isRevoked: (deviceId: string) =>
      participants.some(({ device_id, is_revoked }) => device_id === deviceId && is_revoked),
  }
}

/** What a device sees of the area. From the first time that it asks it takes part there. */
export function readState(database: Database, book: Membership, deviceId: string): EncryptedBookState {
  database.run(
    'INSERT INTO encrypted_participants (book_id, device_id) VALUES (?, ?) ON CONFLICT DO NOTHING',
    book.id,
    deviceId,
  )
  const { devices, isApproved, isRevoked, ...standing } = readArea(database, book.id)
  return {
    ...standing,
    book_id: book.id,
    owner: book.role === 'owner',
    approved: isApproved(deviceId),
    devices: devices.map(listDevice),
    envelopes: isRevoked(deviceId) ? [] : listEnvelopes(database, book.id, deviceId),
  }
}

const listDevice = ({ device_id, name, user_id, fingerprint, ...keys }: Participant): ListedDevice => ({
  device_id,
  name,
  user_id,
  fingerprint,
  encryption_jwk: JSON.parse(keys.encryption_jwk),
  signing_jwk: JSON.parse(keys.signing_jwk),
})

const listEnvelopes = (database: Database, bookId: string, deviceId: string) =>
  database.all<KeyEnvelope>(
    'SELECT epoch, wrapped_key FROM encrypted_keys WHERE book_id = ? AND device_id = ? ORDER BY epoch',
    bookId,
    deviceId,
  )
