import type {
  DeviceRegistration,
  DeviceRevocation,
  EncryptedDraftPacket,
  KeyRotation,
} from '@/protocol/encrypted'
import { ask } from '../requests/ask'

// The encrypted area of a book. What goes there is signed by the device, and what comes back is checked by it.

const FAILED = '加密协作请求失败，请重试'
const WAY = { patience: 30_000 }

export const registerDevice = (body: DeviceRegistration) =>
  ask('POST /api/v1/encrypted/devices', { body }, FAILED, WAY)

export const fetchEncryptedState = (book_id: string, device_id: string) =>
  ask('GET /api/v1/encrypted/books/:book_id/state', { book_id, query: { device_id } }, FAILED, WAY)

export const shareKey = (book_id: string, body: KeyRotation) =>
  ask('POST /api/v1/encrypted/books/:book_id/keys', { book_id, body }, FAILED, WAY)

/** It arrives also when the page is closed at once. */
export const revokeDevice = (book_id: string, body: DeviceRevocation) =>
  ask('POST /api/v1/encrypted/books/:book_id/revoke', { book_id, body }, FAILED, { ...WAY, keepalive: true })

export const sendPacket = (book_id: string, body: EncryptedDraftPacket) =>
  ask('POST /api/v1/encrypted/books/:book_id/packets', { book_id, body }, FAILED, WAY)

/** One page of what has arrived after `since_seq`. */
export const fetchPackets = (book_id: string, device_id: string, since_seq: number) =>
  ask(
    'GET /api/v1/encrypted/books/:book_id/packets',
    { book_id, query: { device_id, since_seq, limit: 100 } },
    FAILED,
    WAY,
  )
