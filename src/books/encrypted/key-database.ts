import { deepEqual } from '@/base/deep-equal'
import { withoutAlgorithm } from '@/ledger/encrypted/device-keys'
import { answer, smallDatabase } from '@/platform/database'
import type { EncryptedDraftPacket } from '@/protocol/encrypted'
import type { HeldState } from './held-state'

// What one person's encrypted areas have on this device: its keys, what the server said last of each book, and the drafts.

/** No script can read the private keys out, so a record is never copied through text. */
export interface EncryptedDevice {
  id: string
  name: string
  encryptionPrivate: CryptoKey
  signingPrivate: CryptoKey
  encryptionJwk: JsonWebKey
  signingJwk: JsonWebKey
  /** The server knows it. */
  registered: boolean
}

export interface StoredPacket extends EncryptedDraftPacket {
  book_id: string
  /** The server has not confirmed it yet. */
  pending: boolean
  /** Its place among those of the book on the server. */
  seq?: number
  /** Of the device that wrote it. */
  signing_jwk?: JsonWebKey
}

export function openKeyDatabase(userId: string) {
  const inDatabase = smallDatabase(`CoinQuillEncrypted:u:${encodeURIComponent(userId)}`, {
    device: { keyPath: 'id' },
    states: { keyPath: 'book_id' },
    packets: { keyPath: ['book_id', 'mutation_id'], indexes: { book_id: 'book_id' } },
  })

  return {
    readDevice: () => inDatabase('readonly', readFirstDevice),

    /** Keeps a new device, unless another page was quicker. Gives the one that is kept. */
    keepDevice: (made: EncryptedDevice) =>
      inDatabase('readwrite', async (transaction) => {
        const device = await readFirstDevice(transaction)
        if (!device) transaction.objectStore('device').add(made)
        return device ?? made
      }),

    writeDevice: (device: EncryptedDevice) =>
      inDatabase('readwrite', (transaction) => void transaction.objectStore('device').put(device)),

    readState: (bookId: string) =>
      inDatabase('readonly', (transaction) =>
        answer<HeldState | undefined>(transaction.objectStore('states').get(bookId)),
      ),

    writeState: (state: HeldState) =>
      inDatabase('readwrite', (transaction) => void transaction.objectStore('states').put(state)),

    readPackets: (bookId: string) =>
      inDatabase('readonly', (transaction) =>
        answer<StoredPacket[]>(transaction.objectStore('packets').index('book_id').getAll(bookId)),
      ),

    hasPending: () =>
      inDatabase('readonly', async (transaction) => {
        const packets = await answer<StoredPacket[]>(transaction.objectStore('packets').getAll())
        return packets.some(({ pending }) => pending)
      }),

    addPacket: (packet: StoredPacket) =>
      inDatabase('readwrite', (transaction) => void transaction.objectStore('packets').add(packet)),

    /** Puts a draft in the place of another, unless another page has changed that meanwhile. */
    replacePacket: (former: StoredPacket, packet: StoredPacket) =>
      inDatabase('readwrite', async (transaction) => {
        const packets = transaction.objectStore('packets')
        const key = [former.book_id, former.mutation_id]
        const found = await answer<StoredPacket | undefined>(packets.get(key))
        if (!deepEqual(found, former)) return
        packets.delete(key)
        packets.add(packet)
      }),

    /**
     * Takes what the server holds. A packet that is here stays as it is, whatever comes under its id: only when the same
     * comes back, the server has it. Gives what came otherwise, each with what is here.
     */
    takePackets: (bookId: string, served: (EncryptedDraftPacket & { seq: number })[]) =>
      inDatabase('readwrite', async (transaction) => {
        const packets = transaction.objectStore('packets')
        const others: [here: StoredPacket, served: StoredPacket][] = []
        for (const packet of served) {
          const here = await answer<StoredPacket | undefined>(packets.get([bookId, packet.mutation_id]))
          const taken = { ...packet, book_id: bookId, pending: false }
          if (!here) packets.add(taken)
          else if (isSame(here, taken)) {
            packets.put({ ...here, seq: packet.seq, pending: false })
          } else others.push([here, taken])
        }
        return others
      }),
  }
}

const isSame = (one: StoredPacket, other: StoredPacket) =>
  deepEqual([signedPart(one), one.signing_jwk], [signedPart(other), other.signing_jwk])

async function readFirstDevice(transaction: IDBTransaction): Promise<EncryptedDevice | undefined> {
  const [device] = await answer<EncryptedDevice[]>(transaction.objectStore('device').getAll(null, 1))
  return device && { ...device, signingJwk: withoutAlgorithm(device.signingJwk) }
}

/** What the device that wrote a packet has signed, with its signature. */
export function signedPart(packet: Partial<StoredPacket> & EncryptedDraftPacket): EncryptedDraftPacket {
  const { book_id: _book, pending: _pending, seq: _seq, signing_jwk: _key, ...signed } = packet
  return signed
}
