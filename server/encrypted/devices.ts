import { fingerprintOf } from '@/ledger/encrypted/device-keys'
import { isSigned, type Purpose } from '@/ledger/encrypted/signatures'
import type { DeviceRegistration } from '@/protocol/encrypted'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

const NOT_SIGNED = '设备签名无效，请重新打开加密协作'

/** Takes in a new device of somebody. One that is here already stays as it is. */
export async function registerDevice(database: Database, userId: string, device: DeviceRegistration) {
  const purpose = { op: 'REGISTER', user_id: userId } as const
  if (!(await isSigned(device, purpose, device.signing_jwk))) throw new Refusal(403, NOT_SIGNED)
  const fingerprint = await fingerprintOf(device)
  database.run(
    `INSERT INTO encrypted_devices (id, user_id, name, fingerprint, encryption_jwk, signing_jwk)
     VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
    device.device_id,
    userId,
    device.name,
    fingerprint,
    JSON.stringify(device.encryption_jwk),
    JSON.stringify(device.signing_jwk),
  )
  const known = findDevice(database, device.device_id)
  if (known?.user_id !== userId || known.fingerprint !== fingerprint) {
    throw new Refusal(409, '这个设备编号已属于另一台设备')
  }
}

/** Lets only what a device of this person has signed pass. */
export async function requireSignature(
  database: Database,
  userId: string,
  sent: { device_id: string; signature: string },
  purpose: Purpose,
) {
  const { signing_jwk } = requireDevice(database, userId, sent.device_id)
  if (!(await isSigned(sent, purpose, JSON.parse(signing_jwk)))) throw new Refusal(403, NOT_SIGNED)
}

export function requireDevice(database: Database, userId: string, deviceId: string): Device {
  const device = findDevice(database, deviceId)
  // A device that reads 404 registers anew. Nothing else may be answered with it.
  if (!device) throw new Refusal(404, '本机还没有注册，请联网刷新')
  if (device.user_id !== userId) throw new Refusal(403, '这台设备属于另一个账号')
  return device
}

interface Device {
  user_id: string
  fingerprint: string
  signing_jwk: string
}

const findDevice = (database: Database, id: string) =>
  database.get<Device>('SELECT user_id, fingerprint, signing_jwk FROM encrypted_devices WHERE id = ?', id)
