import { readState } from '../encrypted/area'
import { registerDevice } from '../encrypted/devices'
import { rotateKey } from '../encrypted/keys'
import { storePacket } from '../encrypted/packets'
import { findMembership, listMemberships } from '../books/books'
import type { Database } from '../database/database'
import { createEncryptedDevice } from './encrypted-device'

/**
 * Gives everybody a device with their name for an id, which takes part in all their books. Only the owner of a book has
 * its key, and has written a draft. The function that comes back signs what someone sends to an address.
 */
export async function openEncryptedAreas(database: Database, people: string[]) {
  const devices = new Map(
    await Promise.all(people.map(async (id) => [id, await createEncryptedDevice(id, id)] as const)),
  )
  for (const [id, device] of devices) {
    await registerDevice(database, id, await device.register())
    for (const book of listMemberships(database, id)) readState(database, book, id)
  }
  for (const [id, device] of devices) {
    const own = findMembership(database, id, id)!
    rotateKey(database, own, await device.rotate(readState(database, own, id), [id]))
    storePacket(database, id, await device.write(readState(database, own, id), `noodles of ${id}`))
  }
  const ours = readState(database, findMembership(database, 'ours', 'ours')!, 'ours')

  return async (person: string, url: string): Promise<object | undefined> => {
    const device = devices.get(person)
    if (url.endsWith('/devices')) return device?.register()
    if (url.endsWith('/keys')) return device?.rotate(ours, [person])
    if (url.endsWith('/revoke')) return device?.revoke(ours, 'onlooker')
    // Drafts are read at the same address, with a question.
    return url.endsWith('/packets') ? device?.write(ours) : undefined
  }
}
