import { codeOf, Failure } from '@/base/failure'
import { createDeviceKeys, fingerprintOf } from '@/ledger/encrypted/device-keys'
import { sign, type Purpose } from '@/ledger/encrypted/signatures'
import { fetchEncryptedState, registerDevice, revokeDevice, shareKey } from '@/link/encrypted/encrypted'
import { CONFLICT, NOT_FOUND } from '@/link/requests/api-errors'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { makeGrants, openEnvelopes, type EpochKey } from './epoch-keys'
import { checkState, follow, recipientsOf, type Fingerprints, type HeldState } from './held-state'
import { openKeyDatabase, type EncryptedDevice } from './key-database'

/**
 * This device in the encrypted area of one book: who it is, and which keys it has. It is for one person and their login;
 * with another login or book it is over.
 */
export class EncryptedArea {
  /** What the server said last. */
  state?: HeldState
  disposed = false
  private device?: EncryptedDevice
  private keys: EpochKey[] = []
  private readonly identity = captureIdentity()
  protected readonly db = openKeyDatabase(this.identity.userId)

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

  /** From then on nobody sends until the key is changed. It leaves at once: nobody keeps the page open for an answer. */
  async revoke(target_device_id: string) {
    const send = async ({ epoch }: HeldState) => {
      const revocation = { device_id: this.deviceId, target_device_id, expected_epoch: epoch }
      const signed = await this.sign({ op: 'REVOKE', book_id: this.bookId }, revocation)
      await this.still(revokeDevice(this.bookId, signed))
    }
    await send(this.state ?? (await this.refresh())).catch(async (error) => {
      // The key may have changed since the device last heard of it.
      if (codeOf(error) !== CONFLICT) throw error
      await send(await this.refresh())
    })
    await this.refresh()
  }

  /** Hands an answer on, unless the login or the book has changed while it was waited for. */
  protected async still<T>(answer: Promise<T>): Promise<T> {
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

  protected ownDevice(): EncryptedDevice {
    this.guard()
    return this.device!
  }

  private async makeDevice(): Promise<EncryptedDevice> {
    const keys = await this.still(createDeviceKeys())
    const made = { id: crypto.randomUUID(), name: '本机加密设备', ...keys, registered: false }
    return this.still(this.db.keepDevice(made))
  }

  protected sign<Content extends object>(purpose: Purpose, content: Content) {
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

  protected async hold(state: HeldState): Promise<HeldState> {
    this.state = state
    await this.still(this.db.writeState(state))
    return state
  }

  /** Of one epoch, the latest last. */
  protected keysOf(epoch: number): CryptoKey[] {
    return this.keys.filter((known) => known.epoch === epoch).map(({ key }) => key)
  }
}
