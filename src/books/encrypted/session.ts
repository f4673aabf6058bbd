import { codeOf, Failure } from '@/base/failure'
import { fetchPackets, sendPacket } from '@/link/encrypted/encrypted'
import { CONFLICT } from '@/link/requests/api-errors'
import { announce } from '@/platform/events'
import { EncryptedArea } from './area'
import { isOpen, isUnderKeyOf, type HeldState } from './held-state'
import { signedPart, type StoredPacket } from './key-database'
import { encryptDraft, isGenuine, openPacket } from './sealed-draft'
import { checkDraft, type SharedExpenseDraft } from './shared-expense'

/** A draft as it can be shown, or why it can't be. */
export interface ReadDraft {
  mutation_id: string
  pending: boolean
  seq?: number
  draft?: SharedExpenseDraft
  error?: string
  /** It waits under a key that was changed meanwhile, so it will never be sent. */
  is_outdated: boolean
}

/** The drafts of one book on this device: written, sent, fetched and read. */
export class EncryptedDraftSession extends EncryptedArea {
  /** What was read once needs no key again. */
  private readonly opened = new Map<string, SharedExpenseDraft>()

  override dispose() {
    super.dispose()
    this.opened.clear()
  }

  /** Keeps a draft on this device until it is sent. */
  async saveDraft(draft: SharedExpenseDraft): Promise<string> {
    const packet = await this.seal(draft)
    await this.db.addPacket(packet)
    announce('encrypted:draft_saved')
    return packet.mutation_id
  }

  /** Writes a draft that waits under an old key anew under the present one. */
  async renewDraft(mutationId: string) {
    const packets = await this.still(this.db.readPackets(this.bookId))
    const former = packets.find(({ mutation_id }) => mutation_id === mutationId)
    if (!former) return
    const renewed = await this.seal(await this.unseal(former))
    await this.still(this.db.replacePacket(former, renewed))
  }

  /** Sends what waits, and tells how many drafts have arrived. Those under an old key stay here. */
  async flushDrafts(): Promise<number> {
    const state = await this.refresh()
    if (!isOpen(state)) return 0
    const packets = await this.still(this.db.readPackets(this.bookId))
    let sent = 0
    let refusal: unknown
    for (const packet of packets) {
      if (!packet.pending || !isUnderKeyOf(packet, state)) continue
      try {
        await this.send(packet)
        sent++
      } catch (error) {
        // The others need not wait for the one that is refused.
        if (codeOf(error) !== CONFLICT) throw error
        refusal = error
      }
    }
    if (refusal) throw refusal
    return sent
  }

  /** Fetches all drafts of the book. What this device has sent and the server lacks goes there once more. */
  async pullDrafts() {
    const state = await this.refresh()
    const lost = await this.listSent(state)
    let since = 0
    let hasMore = true
    while (hasMore) {
      const page = await this.still(fetchPackets(this.bookId, this.deviceId, since))
      if (page.book_id !== this.bookId || !Array.isArray(page.packets)) throw new Failure('加密分页格式无效')
      const others = await this.still(this.db.takePackets(this.bookId, page.packets))
      // One that arrived altered may come whole now.
      for (const [here, served] of others) {
        if (await this.still(isGenuine(here, state.devices))) continue
        await this.still(this.db.replacePacket(here, served))
      }
      for (const { mutation_id } of page.packets) lost.delete(mutation_id)
      const last = page.packets.at(-1)?.seq ?? since
      hasMore = page.has_more
      if (hasMore && !(last > since)) throw new Failure('加密游标未推进')
      since = last
    }
    await this.hold({ ...state, is_fetched: true })
    // The server came back from an older backup.
    for (const packet of lost.values()) await this.send(packet)
  }

  /** What this device holds: first what waits to be sent, then the latest. */
  async readDrafts(): Promise<ReadDraft[]> {
    const packets = await this.still(this.db.readPackets(this.bookId))
    const items = await this.still(Promise.all(packets.map((packet) => this.read(packet))))
    const placeOf = ({ pending, is_outdated, seq = 0 }: ReadDraft) =>
      pending && !is_outdated ? Number.MAX_SAFE_INTEGER : seq
    return items.sort((a, b) => placeOf(b) - placeOf(a))
  }

  /** What this device has sent under the present key, by id. */
  private async listSent(state: HeldState) {
    const packets = await this.still(this.db.readPackets(this.bookId))
    const sent = packets.filter(
      (packet) => !packet.pending && packet.device_id === this.deviceId && isUnderKeyOf(packet, state),
    )
    return new Map(isOpen(state) ? sent.map((packet) => [packet.mutation_id, packet]) : [])
  }

  private async send(packet: StoredPacket) {
    const { book_id, seq } = await this.still(sendPacket(this.bookId, signedPart(packet)))
    if (book_id !== this.bookId) throw new Failure('密文确认账本不一致')
    await this.still(this.db.takePackets(this.bookId, [{ ...packet, seq }]))
  }

  /** Encrypts and signs a draft under the present key. */
  private async seal(draft: SharedExpenseDraft): Promise<StoredPacket> {
    const { id: device_id, signingJwk: signing_jwk } = this.ownDevice()
    const { state, bookId: book_id } = this
    const key = state && this.keysOf(state.epoch).at(-1)
    if (!key || !isOpen(state)) throw new Failure('本机尚未核验或密钥需轮换，请联网处理后再保存')
    checkDraft(draft)
    const [mutation_id, entity_id] = [crypto.randomUUID(), crypto.randomUUID()]
    const { epoch, membership_digest } = state
    const face = { mutation_id, entity_id, device_id, epoch, membership_digest }
    const sealed = await this.still(encryptDraft(draft, key, book_id, face))
    const signed = await this.sign({ op: 'PACKET', book_id }, sealed)
    return { ...signed, signing_jwk, book_id, pending: true }
  }

  private async unseal(packet: StoredPacket): Promise<SharedExpenseDraft> {
    const known = this.opened.get(packet.mutation_id)
    if (known) return known
    const opening = openPacket(packet, this.keysOf(packet.epoch), this.state?.devices ?? [])
    const draft = await this.still(opening)
    this.opened.set(packet.mutation_id, draft)
    return draft
  }

  private async read(packet: StoredPacket): Promise<ReadDraft> {
    const { mutation_id, pending, seq } = packet
    const { state } = this
    const is_outdated = pending && Boolean(state?.is_fetched && !isUnderKeyOf(packet, state))
    const item = { mutation_id, pending, seq, is_outdated }
    try {
      return { ...item, draft: await this.unseal(packet) }
    } catch (error) {
      const broken = '密文认证失败，内容或关联信息已变化，请保留原数据并核对'
      return { ...item, error: error instanceof Failure ? error.message : broken }
    }
  }
}
