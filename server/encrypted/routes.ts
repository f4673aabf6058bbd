import {
  DeviceRegistration,
  DeviceRevocation,
  EncryptedDraftPacket,
  KeyRotation,
  PacketsQuestion,
  StateQuestion,
} from '@/protocol/encrypted'
import type { Done } from '@/protocol/requests'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { readState } from './area'
import { registerDevice, requireDevice, requireSignature } from './devices'
import { revokeDevice, rotateKey } from './keys'
import { readPackets, storePacket } from './packets'

/** The longest draft fits in, and the keys for more devices than a family has. */
const bodyLimit = 64 * 2 ** 10

const DONE: Done = { status: 'ok' }

/** Members exchange drafts here that the server cannot read. Viewers do too: none of it touches the ledger. */
export function encryptedRoutes(app: App, { database }: Household) {
  serve(app, 'POST /api/v1/encrypted/devices', { takes: DeviceRegistration }, async ({ body, user }) => {
    await registerDevice(database, user.id, body)
    return DONE
  })

  serve(
    app,
    'GET /api/v1/encrypted/books/:book_id/state',
    { needs: 'view', asks: StateQuestion },
    ({ book, query, user }) => {
      requireDevice(database, user.id, query.device_id)
      return readState(database, book, query.device_id)
    },
  )

  serve(
    app,
    'POST /api/v1/encrypted/books/:book_id/keys',
    { needs: 'view', takes: KeyRotation, bodyLimit },
    async ({ book, body, user }) => {
      await requireSignature(database, user.id, body, { op: 'ROTATE', book_id: book.id })
      rotateKey(database, book, body)
      return DONE
    },
  )

  serve(
    app,
    'POST /api/v1/encrypted/books/:book_id/revoke',
    { needs: 'view', takes: DeviceRevocation },
    async ({ book, body, user }) => {
      await requireSignature(database, user.id, body, { op: 'REVOKE', book_id: book.id })
      revokeDevice(database, book, body)
      return DONE
    },
  )

  serve(
    app,
    'POST /api/v1/encrypted/books/:book_id/packets',
    { needs: 'view', takes: EncryptedDraftPacket, bodyLimit },
    async ({ book, body, user }) => {
      await requireSignature(database, user.id, body, { op: 'PACKET', book_id: book.id })
      return storePacket(database, book.id, body)
    },
  )

  serve(
    app,
    'GET /api/v1/encrypted/books/:book_id/packets',
    { needs: 'view', asks: PacketsQuestion },
    ({ book, query, user }) => {
      requireDevice(database, user.id, query.device_id)
      return readPackets(database, book.id, query)
    },
  )
}
