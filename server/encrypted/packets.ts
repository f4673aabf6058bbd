import { canonicalJson } from '@/base/canonical-json'
import type { EncryptedDraftPacket, PacketsPage, PacketsQuestion, PacketStored } from '@/protocol/encrypted'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { fillPage } from '../sync/pages'
import { readArea } from './area'

/** Keeps a draft under the next number. One that is here already keeps its own, whatever has changed since. */
export function storePacket(database: Database, bookId: string, sent: EncryptedDraftPacket): PacketStored {
  const packet = canonicalJson(sent)
  return database.transaction(() => {
    const known = database.get<{ seq: number; packet: string }>(
      'SELECT seq, packet FROM encrypted_packets WHERE book_id = ? AND mutation_id = ?',
      bookId,
      sent.mutation_id,
    )
    if (known && known.packet !== packet) throw new Refusal(409, '这条草稿的编号已属于另一条')
    if (known) return { book_id: bookId, seq: known.seq }

    const { epoch, membership_digest, rotation_required, isApproved } = readArea(database, bookId)
    if (rotation_required || !isApproved(sent.device_id)) {
      throw new Refusal(409, '本机尚未核验或密钥需轮换，请联网处理后再发送')
    }
    if (sent.epoch !== epoch || sent.membership_digest !== membership_digest) {
      throw new Refusal(409, '密钥已更换，请用当前密钥重新保存这条草稿')
    }
    const { seq } = database.get<PacketStored>(
      `INSERT INTO encrypted_packets (book_id, seq, mutation_id, device_id, packet)
       SELECT @book, coalesce(max(seq), 0) + 1, @id, @device, @packet FROM encrypted_packets WHERE book_id = @book
       RETURNING seq`,
      { book: bookId, id: sent.mutation_id, device: sent.device_id, packet },
    )!
    return { book_id: bookId, seq }
  })
}

export function readPackets(database: Database, bookId: string, question: PacketsQuestion): PacketsPage {
  const { device_id, since_seq, limit } = question
  if (readArea(database, bookId).isRevoked(device_id)) {
    throw new Refusal(403, '本机已被撤销，需要账本所有者重新核验')
  }
  const stored = database.each<{ seq: number; payload: string; signing_jwk: string }>(
    `SELECT seq, packet AS payload, signing_jwk
     FROM encrypted_packets JOIN encrypted_devices ON id = device_id
     WHERE book_id = ? AND seq > ? ORDER BY seq`,
    bookId,
    since_seq,
  )
  const { page, next } = fillPage(stored, limit)
  const packets = page.map(({ seq, payload, signing_jwk }) => ({
    ...(JSON.parse(payload) as EncryptedDraftPacket),
    seq,
    signing_jwk: JSON.parse(signing_jwk),
  }))
  return { book_id: bookId, packets, has_more: Boolean(next) }
}
