import { Failure } from '@/base/failure'
import { fingerprintOf } from '@/ledger/encrypted/device-keys'
import type { EncryptedBookState, EncryptedDraftPacket, KeyEnvelope } from '@/protocol/encrypted'

/** What the server said last of a book's area, and what this device knows beside it. */
export interface HeldState extends EncryptedBookState {
  /**
   * The server once told of an older epoch than before. Whoever was shut out since may hold the keys below this one.
   */
  least_epoch: number
  /** All drafts were fetched since the key was changed: what still waits under an older one has never arrived. */
  is_fetched: boolean
}

/** By device. */
export type Fingerprints = Record<string, string>

/** Refuses a state that names other keys than the devices have. `own` is the asking device as it knows itself. */
export async function checkState(told: EncryptedBookState, bookId: string, own: Fingerprints) {
  if (told.book_id !== bookId) throw new Failure('加密协作账本不一致')
  const found = await Promise.all(told.devices.map(fingerprintOf))
  const isSound = told.devices.every(
    ({ device_id, fingerprint }, place) =>
      fingerprint === found[place] && fingerprint === (own[device_id] ?? fingerprint),
  )
  if (!isSound) throw new Failure('设备公钥与指纹不一致，已停止密钥分发；请核对原设备')
}

/** The next state. Keys that the server no longer lists are kept: without them nobody reads what was written under them. */
export function follow(former: HeldState | undefined, told: EncryptedBookState): HeldState {
  const { epoch, least_epoch, envelopes } = former ?? { epoch: 0, least_epoch: 0, envelopes: [] }
  const least = told.epoch < epoch ? Math.max(least_epoch, epoch + 1) : least_epoch
  const isListed = (one: KeyEnvelope) =>
    told.envelopes.some((other) => one.wrapped_key === other.wrapped_key && one.epoch === other.epoch)
  return {
    ...told,
    rotation_required: told.rotation_required || told.epoch < least,
    envelopes: [...envelopes.filter((one) => !isListed(one)), ...told.envelopes],
    least_epoch: least,
    is_fetched: Boolean(former?.is_fetched && isUnderKeyOf(former, told)),
  }
}

/** Whether drafts can be written and sent. */
export const isOpen = (state?: HeldState) => Boolean(state?.approved && !state.rotation_required)

type KeyMark = Pick<EncryptedDraftPacket, 'epoch' | 'membership_digest'>

/** The key is the same, and so are those who have it. */
export const isUnderKeyOf = (one: KeyMark, other: KeyMark) =>
  one.epoch === other.epoch && one.membership_digest === other.membership_digest

/** Who gets the next key from the device `own`: itself, and those whose fingerprints the owner has compared. */
export function recipientsOf(
  { owner, approved, epoch, devices }: HeldState,
  own: string,
  verified: Fingerprints,
) {
  if (!owner) throw new Failure('请由账本所有者核验设备')
  if (epoch && !approved) {
    throw new Failure('本所有者设备尚未核验，请先在现有核验设备上核对本机指纹并分享下一版本密钥')
  }
  const wanted = new Set([own, ...Object.keys(verified)])
  const recipients = devices.filter(({ device_id }) => wanted.has(device_id))
  if (recipients.length !== wanted.size) throw new Failure('所选设备已变化，请重新核验指纹')
  const isVerified = recipients.every(
    ({ device_id, fingerprint }) => device_id === own || fingerprint === verified[device_id],
  )
  if (!isVerified) throw new Failure('核验后的设备公钥已变化，请重新当面核对指纹后确认')
  return recipients
}
