import { base64UrlDecode, base64UrlEncode } from '@/base/base64'
import { deepEqual } from '@/base/deep-equal'
import { Failure } from '@/base/failure'
import { canonicalBytes } from '@/ledger/encrypted/canonical-bytes'
import { isSigned } from '@/ledger/encrypted/signatures'
import type { EncryptedDraftPacket } from '@/protocol/encrypted'
import type { HeldState } from './held-state'
import { signedPart, type StoredPacket } from './key-database'
import { checkDraft, type SharedExpenseDraft } from './shared-expense'

// A draft on its way: encrypted under the key of an epoch, and signed by the device that wrote it.

/** What stands on a packet for all to read. Whoever changes it makes the draft unreadable. */
type PacketFace = Omit<EncryptedDraftPacket, 'nonce' | 'ciphertext' | 'signature'>

const cipherOf = (nonce: Uint8Array<ArrayBuffer>, book_id: string, face: PacketFace): AesGcmParams => {
  const { mutation_id, entity_id, device_id, epoch, membership_digest } = face
  const vouchedFor = { book_id, mutation_id, entity_id, device_id, epoch, membership_digest }
  return {
    name: 'AES-GCM',
    iv: nonce,
    additionalData: canonicalBytes({ protocol: 'coinquill-e2ee-draft-v1', ...vouchedFor }),
    tagLength: 128,
  }
}

export async function encryptDraft(
  draft: SharedExpenseDraft,
  key: CryptoKey,
  bookId: string,
  face: PacketFace,
): Promise<Omit<EncryptedDraftPacket, 'signature'>> {
  const nonce = crypto.getRandomValues(new Uint8Array(12))
  const encrypted = await crypto.subtle.encrypt(cipherOf(nonce, bookId, face), key, canonicalBytes(draft))
  return {
    ...face,
    nonce: base64UrlEncode(nonce),
    ciphertext: base64UrlEncode(new Uint8Array(encrypted)),
  }
}

/** Reads a draft, provided that it is by the device that it names. `keys` are those of its epoch. */
export async function openPacket(
  packet: StoredPacket,
  keys: CryptoKey[],
  devices: HeldState['devices'],
): Promise<SharedExpenseDraft> {
  if (!keys.length) throw new Failure('此设备没有该历史密钥；需要原已核验设备读取')
  if (!packet.signing_jwk) throw new Failure('缺少发送设备签名公钥')
  if (!(await isGenuine(packet, devices))) throw new Failure('密文设备签名验证失败')
  return decryptDraft(packet, keys)
}

/** Whether it is as the device that it names has written it. */
export async function isGenuine(packet: StoredPacket, devices: HeldState['devices']): Promise<boolean> {
  const { signing_jwk, device_id, book_id } = packet
  const sender = devices.find((device) => device.device_id === device_id)
  if (!signing_jwk || (sender && !deepEqual(sender.signing_jwk, signing_jwk))) return false
  return isSigned(signedPart(packet), { op: 'PACKET', book_id }, signing_jwk)
}

async function decryptDraft(packet: StoredPacket, keys: CryptoKey[]): Promise<SharedExpenseDraft> {
  const cipher = cipherOf(base64UrlDecode(packet.nonce), packet.book_id, packet)
  const encrypted = base64UrlDecode(packet.ciphertext)
  // A server that came back from an older backup has counted some epochs twice.
  const plain = await Promise.any(keys.map((key) => crypto.subtle.decrypt(cipher, key, encrypted)))
  const bytes = new Uint8Array(plain)
  try {
    const draft: unknown = JSON.parse(new TextDecoder().decode(bytes))
    checkDraft(draft)
    return draft
  } finally {
    bytes.fill(0)
  }
}
