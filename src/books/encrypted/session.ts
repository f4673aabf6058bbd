import { codeOf, Failure } from '@/base/failure'
import { createDeviceKeys, fingerprintOf } from '@/ledger/encrypted/device-keys'
import { sign, type Purpose } from '@/ledger/encrypted/signatures'
import {
  fetchEncryptedState,
  fetchPackets,
  registerDevice,
  revokeDevice,
  sendPacket,
  shareKey,
} from '@/link/encrypted/encrypted'
import { CONFLICT, NOT_FOUND } from '@/link/requests/api-errors'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { makeGrants, openEnvelopes, type EpochKey } from './epoch-keys'
import {
  checkState,
  follow,
  isOpen,
  isUnderKeyOf,
  recipientsOf,
  type Fingerprints,
  type HeldState,
} from './held-state'
import { openKeyDatabase, signedPart, type EncryptedDevice, type StoredPacket } from './key-database'
import { encryptDraft, openPacket } from './sealed-draft'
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

/** What one person does in the encrypted area of one book, on this device. With another login or book it is over. */
export class EncryptedDraftSession {
  /** What the server said last. */
  state?: HeldState
  disposed = false
  private device?: EncryptedDevice
  private keys: EpochKey[] = []
  /** What was read once needs no key again. */
  private readonly opened = new Map<string, SharedExpenseDraft>()
  private readonly identity = captureIdentity()
  private readonly db = openKeyDatabase(this.identity.userId)

  constructor(readonly bookId: string) {}

  /** Finds what this device holds, and makes its keys if it has none. This needs no network. */
  async open() {
    this.guard()
    if (!globalThis.crypto?.subtle) {
      throw new Failure('此环境不支持安全 WebCrypto，请使用 HTTPS 或本机开发环境')
    }
    const device = (await this.still(this.db.readDevice())) ?? (await this.makeDevice())
    const state = await this.still(this.db.readState(this.bookId))
    if (state) this.keys = await this.still(openEnvelopes(state.envelopes, device.encryptionPrivate, []))
    this.state = state
    this.device = device
  }

  /** Forgets the keys that lie open in memory. */
  dispose() {
    this.disposed = true
    this.keys = []
    this.opened.clear()
    this.state = undefined
  }

  /** Empty until the session is open. */
  get deviceId() {
    return this.device?.id ?? ''
  }

  fingerprint(): Promise<string> {
    const { encryptionJwk: encryption_jwk, signingJwk: signing_jwk } = this.ownDevice()
    return this.still(fingerprintOf({ encryption_jwk, signing_jwk }))
  }

  /** Asks the server how the area stands. What can't be right leaves everything as it was. */
  async refresh(): Promise<HeldState> {
    if (!this.ownDevice().registered) await this.register()
    const told = await this.askForState()
    const own = { [this.deviceId]: await this.fingerprint() }
    await this.still(checkState(told, this.bookId, own))
    const state = follow(this.state, told)
    const { encryptionPrivate } = this.ownDevice()
    this.keys = await this.still(openEnvelopes(state.envelopes, encryptionPrivate, this.keys))
    return this.hold(state)
  }

  /** Gives a new key to this device, and to those whose fingerprints the owner has compared. */
  async rotate(verified: Fingerprints) {
    let state = await this.refresh()
    do {
      const { epoch, membership_digest } = state
      const rotation = {
        device_id: this.deviceId,
        expected_epoch: epoch,
        epoch: epoch + 1,
        membership_digest,
        grants: await this.still(makeGrants(recipientsOf(state, this.deviceId, verified))),
      }
      const signed = await this.sign({ op: 'ROTATE', book_id: this.bookId }, rotation)
      await this.still(shareKey(this.bookId, signed))
      state = await this.refresh()
      if (state.epoch <= epoch) throw new Failure('加密协作请求失败，请重试')
    } while (state.epoch < state.least_epoch)
  }

  /** From then on nobody sends until the key is changed. */
  async revoke(target_device_id: string) {
    const { epoch } = await this.refresh()
    const revocation = { device_id: this.deviceId, target_device_id, expected_epoch: epoch }
    const signed = await this.sign({ op: 'REVOKE', book_id: this.bookId }, revocation)
    await this.still(revokeDevice(this.bookId, signed))
    await this.refresh()
  }

  /** Keeps a draft on this device until it is sent. */
  async saveDraft(draft: SharedExpenseDraft): Promise<string> {
    const packet = await this.seal(draft)
    await this.still(this.db.addPacket(packet))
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

  /** Fetches all drafts of the book. */
  async pullDrafts() {
    const state = await this.refresh()
    let since = 0
    let hasMore = true
    while (hasMore) {
      const page = await this.still(fetchPackets(this.bookId, this.deviceId, since))
      if (page.book_id !== this.bookId || !Array.isArray(page.packets)) throw new Failure('加密分页格式无效')
      await this.still(this.db.takePackets(this.bookId, page.packets))
      const last = page.packets.at(-1)?.seq ?? since
      hasMore = page.has_more
      if (hasMore && !(last > since)) throw new Failure('加密游标未推进')
      since = last
    }
    await this.hold({ ...state, is_fetched: true })
  }

  /** What this device holds: first what waits to be sent, then the latest. */
  async readDrafts(): Promise<ReadDraft[]> {
    const packets = await this.still(this.db.readPackets(this.bookId))
    const items = await this.still(Promise.all(packets.map((packet) => this.read(packet))))
    const placeOf = ({ pending, is_outdated, seq = 0 }: ReadDraft) =>
      pending && !is_outdated ? Number.MAX_SAFE_INTEGER : seq
    return items.sort((a, b) => placeOf(b) - placeOf(a))
  }

  /** Hands an answer on, unless the login or the book has changed while it was waited for. */
  private async still<T>(answer: Promise<T>): Promise<T> {
    const value = await answer
    this.guard()
    return value
  }

  private guard() {
    const { userId, bookId } = this.identity
    const isReady = userId !== 'guest' && this.bookId && this.bookId === bookId
    if (this.disposed || !isReady || !isIdentityCurrent(this.identity)) {
      throw new Failure('账号或账本尚未就绪或已切换，加密会话已锁定')
    }
  }

  private ownDevice(): EncryptedDevice {
    this.guard()
    return this.device!
  }

  private async makeDevice(): Promise<EncryptedDevice> {
    const keys = await this.still(createDeviceKeys())
    const made = { id: crypto.randomUUID(), name: '本机加密设备', ...keys, registered: false }
    return this.still(this.db.keepDevice(made))
  }

  private sign<Content extends object>(purpose: Purpose, content: Content) {
    return this.still(sign(this.ownDevice().signingPrivate, purpose, content))
  }

  private async register() {
    const device = this.ownDevice()
    const { id: device_id, name, encryptionJwk: encryption_jwk, signingJwk: signing_jwk } = device
    const purpose: Purpose = { op: 'REGISTER', user_id: this.identity.userId }
    const signed = await this.sign(purpose, { device_id, name, encryption_jwk, signing_jwk })
    await this.still(registerDevice(signed))
    this.device = { ...device, registered: true }
    await this.still(this.db.writeDevice(this.device))
  }

  private async askForState() {
    const ask = () => this.still(fetchEncryptedState(this.bookId, this.deviceId))
    try {
      return await ask()
    } catch (error) {
      if (codeOf(error) !== NOT_FOUND) throw error
      // A server that came back from an older backup has never heard of this device.
      await this.register()
      return ask()
    }
  }

  private async hold(state: HeldState): Promise<HeldState> {
    this.state = state
    await this.still(this.db.writeState(state))
    return state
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

  private keysOf(epoch: number): CryptoKey[] {
    return this.keys.filter((known) => known.epoch === epoch).map(({ key }) => key)
  }
}
