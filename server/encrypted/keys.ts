import type { DeviceRevocation, KeyRotation } from '@/protocol/encrypted'
import type { Database } from '../database/database'
import type { Membership } from '../requests/membership'
import { Refusal } from '../requests/refusal'
import { readArea } from './area'

const CHANGED = '成员或设备刚有变动，请刷新后重试'

/** Begins a new epoch: only the devices that are named get its key. */
export function rotateKey(database: Database, book: Membership, rotation: KeyRotation) {
  assertOwns(book)
  const { device_id, grants } = rotation
  const named = new Set(grants.map((grant) => grant.device_id))
  database.transaction(() => {
    if (isDone(database, book.id, rotation)) return
    const { epoch, membership_digest, devices, isApproved } = readArea(database, book.id)
    if (epoch) assertApproved(isApproved(device_id))
    const isCurrent = rotation.expected_epoch === epoch && rotation.membership_digest === membership_digest
    if (!isCurrent || rotation.epoch !== epoch + 1) throw new Refusal(409, CHANGED)
    const known = devices.filter((device) => named.has(device.device_id))
    if (known.length < grants.length || !named.has(device_id)) {
      throw new Refusal(409, '所选设备已变化，请重新核验指纹')
    }
    for (const { device_id: id, wrapped_key } of grants) {
      database.run('INSERT INTO encrypted_keys VALUES (?, ?, ?, ?)', book.id, id, rotation.epoch, wrapped_key)
      database.run(
        'UPDATE encrypted_participants SET epoch = ?, is_revoked = 0 WHERE book_id = ? AND device_id = ?',
        rotation.epoch,
        book.id,
        id,
      )
    }
  })
}

/** A device that never got the answer may send the same again. No two encryptions of a key are alike. */
function isDone(database: Database, bookId: string, { device_id, epoch, grants }: KeyRotation): boolean {
  const own = grants.find((grant) => grant.device_id === device_id)
  return Boolean(
    own &&
    database.get(
      'SELECT 1 FROM encrypted_keys WHERE book_id = ? AND device_id = ? AND epoch = ? AND wrapped_key = ?',
      bookId,
      device_id,
      epoch,
      own.wrapped_key,
    ),
  )
}

/** Nobody sends any more until the key has changed, if the device has it. */
export function revokeDevice(database: Database, book: Membership, revocation: DeviceRevocation) {
  assertOwns(book)
  const { device_id, target_device_id, expected_epoch } = revocation
  database.transaction(() => {
    const { epoch, devices, isApproved } = readArea(database, book.id)
    assertApproved(isApproved(device_id))
    const isListed = devices.some((device) => device.device_id === target_device_id)
    if (expected_epoch !== epoch || !isListed) throw new Refusal(409, CHANGED)
    database.run(
      'UPDATE encrypted_participants SET is_revoked = 1 WHERE book_id = ? AND device_id = ?',
      book.id,
      target_device_id,
    )
  })
}

function assertOwns({ role }: Membership) {
  if (role !== 'owner') throw new Refusal(403, '请由账本所有者核验设备')
}

function assertApproved(isApproved: boolean) {
  if (isApproved) return
  throw new Refusal(409, '本所有者设备尚未核验，请先在现有核验设备上核对本机指纹并分享下一版本密钥')
}
