import { createDeviceKeys, fingerprintOf } from '@/ledger/encrypted/device-keys'
import { sign } from '@/ledger/encrypted/signatures'
import { answerRequests, refusal, type SentRequest } from '@/link/test-household'
import type {
  EncryptedBookState,
  EncryptedDraftPacket,
  KeyEnvelope,
  ListedDevice,
  PacketsPage,
  ServedPacket,
} from '@/protocol/encrypted'
import { openEnvelopes } from './epoch-keys'
import { encryptDraft } from './sealed-draft'
import type { SharedExpenseDraft } from './shared-expense'

export const BOOK = 'book-1'

export const draftOf = (notes: string): SharedExpenseDraft => ({
  kind: 'SHARED_EXPENSE_DRAFT',
  amount_minor: 60_000,
  currency: 'CNY',
  notes,
  participants: ['爸爸', '妈妈'],
})

/**
 * A server with the encrypted area of one book, for whoever owns it. Tests change what it knows, and by `twist` what it
 * says.
 */
export function serveArea() {
  const area = {
    epoch: 0,
    devices: [] as ListedDevice[],
    holders: [] as string[],
    envelopes: {} as Record<string, KeyEnvelope[]>,
    packets: [] as ServedPacket[],
    pageSize: 100,
    isDown: false,
    /** Drafts arrive, and nobody hears of it. */
    isMute: false,
    twist: {
      state: (state: EncryptedBookState): EncryptedBookState | Promise<EncryptedBookState> => state,
      page: (page: PacketsPage) => page,
    },
    digest: () => `${area.epoch}: ${area.holders.join()}`,
    list,
  }

  /** Registers a device, as its own request does. */
  async function list({ device_id, name, encryption_jwk, signing_jwk }: any, user_id = 'user-1') {
    const fingerprint = await fingerprintOf({ encryption_jwk, signing_jwk })
    area.devices = area.devices.filter((device) => device.device_id !== device_id)
    area.devices.push({ device_id, name, user_id, fingerprint, encryption_jwk, signing_jwk })
    return {}
  }

  function tellState({ query: { device_id = '' } }: SentRequest) {
    if (!area.devices.some((device) => device.device_id === device_id)) {
      return refusal(404, { detail: '这台设备尚未登记' })
    }
    return area.twist.state({
      book_id: BOOK,
      epoch: area.epoch,
      owner: true,
      approved: area.holders.includes(device_id),
      rotation_required: false,
      membership_digest: area.digest(),
      devices: structuredClone(area.devices),
      envelopes: area.envelopes[device_id] ?? [],
    })
  }

  function rotate({ body }: SentRequest) {
    if (body.expected_epoch !== area.epoch || body.membership_digest !== area.digest()) {
      return refusal(409, { detail: '密钥已变化' })
    }
    area.epoch = body.epoch
    area.holders = body.grants.map(({ device_id }: any) => device_id)
    for (const { device_id, wrapped_key } of body.grants) {
      const envelope = { epoch: body.epoch, wrapped_key }
      area.envelopes[device_id] = [...(area.envelopes[device_id] ?? []), envelope]
    }
    return {}
  }

  function revoke({ body }: SentRequest) {
    if (body.expected_epoch !== area.epoch) return refusal(409, { detail: '密钥已变化' })
    area.holders = area.holders.filter((id) => id !== body.target_device_id)
    return {}
  }

  function take({ body }: { body: EncryptedDraftPacket }) {
    const known = area.packets.find(({ mutation_id }) => mutation_id === body.mutation_id)
    if (known) return { book_id: BOOK, seq: known.seq }
    if (body.membership_digest !== area.digest()) return refusal(409, { detail: '密钥已变化' })
    const { signing_jwk } = area.devices.find(({ device_id }) => device_id === body.device_id)!
    const seq = area.packets.length + 1
    area.packets.push({ ...body, seq, signing_jwk })
    if (area.isMute) throw new TypeError('Failed to fetch')
    return { book_id: BOOK, seq }
  }

  function tellPackets({ query }: SentRequest) {
    const rest = area.packets.filter(({ seq }) => seq > Number(query.since_seq))
    const packets = structuredClone(rest.slice(0, area.pageSize))
    return area.twist.page({ book_id: BOOK, packets, has_more: rest.length > packets.length })
  }

  const unlessDown = (answer: (request: SentRequest) => unknown) => (request: SentRequest) => {
    if (area.isDown) throw new TypeError('Failed to fetch')
    return answer(request)
  }
  const path = `/api/v1/encrypted/books/${BOOK}`
  const sent = answerRequests({
    'POST /api/v1/encrypted/devices': unlessDown(({ body }) => list(body)),
    [`GET ${path}/state`]: unlessDown(tellState),
    [`POST ${path}/keys`]: unlessDown(rotate),
    [`POST ${path}/revoke`]: unlessDown(revoke),
    [`POST ${path}/packets`]: unlessDown(take),
    [`GET ${path}/packets`]: unlessDown(tellPackets),
  })
  return Object.assign(area, { sent })
}

export type Area = ReturnType<typeof serveArea>

/** The phone of another member. */
export async function openPhone(area: Area, device_id: string) {
  const { encryptionPrivate, signingPrivate, encryptionJwk, signingJwk } = await createDeviceKeys()
  const keys = { encryption_jwk: encryptionJwk, signing_jwk: signingJwk }
  await area.list({ device_id, name: '本机加密设备', ...keys }, 'user-2')

  /** Writes a draft and sends it. */
  async function write(draft: unknown) {
    const [{ key } = { key: undefined }] = (
      await openEnvelopes(area.envelopes[device_id]!, encryptionPrivate, [])
    ).reverse()
    const [mutation_id, entity_id] = [crypto.randomUUID(), crypto.randomUUID()]
    const face = { mutation_id, entity_id, device_id, epoch: area.epoch, membership_digest: area.digest() }
    const sealed = await encryptDraft(draft as SharedExpenseDraft, key!, BOOK, face)
    const signed = await sign(signingPrivate, { op: 'PACKET', book_id: BOOK }, sealed)
    area.packets.push({ ...signed, seq: area.packets.length + 1, signing_jwk: signingJwk })
    return mutation_id
  }

  return { device_id, fingerprint: await fingerprintOf(keys), write }
}
