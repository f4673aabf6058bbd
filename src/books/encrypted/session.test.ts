import { beforeEach, expect, test, vi } from 'vitest'
import { base64UrlEncode } from '@/base/base64'
import { emptyDevice, signInHere } from '@/link/test-household'
import type { EncryptedBookState, ServedPacket } from '@/protocol/encrypted'
import { setActiveBook } from '@/storage/active-book'
import { openKeyDatabase } from './key-database'
import { EncryptedDraftSession } from './session'
import { BOOK, draftOf, openPhone, serveArea, type Area } from './test-area'

let area: Area

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  area = serveArea()
})

async function openSession() {
  const session = new EncryptedDraftSession(BOOK)
  await session.open()
  return session
}

/** An area in which this device and the phone of another member have the key. */
async function openFamily() {
  const session = await openSession()
  await session.refresh()
  const phone = await openPhone(area, 'phone-2')
  await session.rotate({ [phone.device_id]: phone.fingerprint })
  return { session, phone }
}

const notesOf = async (session: EncryptedDraftSession) =>
  (await session.readDrafts()).map(({ draft, error }) => draft?.notes ?? error)

test('a device makes its keys without a network, once for all pages, and the server hears of them later', async () => {
  area.isDown = true
  const [session, twin] = await Promise.all([openSession(), openSession()])
  expect(session.deviceId).toBe(twin.deviceId)
  expect(session.state).toBeUndefined()
  await expect(session.refresh()).rejects.toThrow('网络连接异常')

  area.isDown = false
  await session.refresh()
  expect(area.devices).toMatchObject([
    { device_id: session.deviceId, fingerprint: await session.fingerprint() },
  ])

  // The server comes back from a backup that is older than the device.
  area.devices = []
  await session.refresh()
  expect(area.devices).toHaveLength(1)
})

test('a lost phone is revoked also when the key was changed elsewhere, and a refusal is told at once', async () => {
  const { session } = await openFamily()
  area.epoch += 1
  await session.revoke('phone-2')
  expect(area.holders).toEqual([session.deviceId])

  area.sent.length = 0
  area.isDown = true
  await expect(session.revoke('phone-2')).rejects.toThrow('网络连接异常')
  expect(area.sent).toHaveLength(1)
})

test('a signing key is sent as other browsers write it, also one that Firefox has stored in its own way', async () => {
  const exportKey = crypto.subtle.exportKey.bind(crypto.subtle) as (...key: unknown[]) => Promise<JsonWebKey>
  const firefox = vi.spyOn(crypto.subtle, 'exportKey')
  firefox.mockImplementation(async (...key) => ({ alg: 'ES256', ...(await exportKey(...key)) }) as never)
  await (await openSession()).refresh()
  firefox.mockRestore()
  expect(area.devices[0]!.signing_jwk).not.toHaveProperty('alg')

  const database = openKeyDatabase('user-1')
  const device = (await database.readDevice())!
  const signingJwk = { ...device.signingJwk, alg: 'ES256' }
  await database.writeDevice({ ...device, signingJwk, registered: false })
  area.devices = []
  await (await openSession()).refresh()
  expect(area.devices[0]!.signing_jwk).not.toHaveProperty('alg')
})

test('an address without encryption says so', async () => {
  vi.stubGlobal('crypto', {})
  await expect(openSession()).rejects.toThrow('此环境不支持安全 WebCrypto，请使用 HTTPS 或本机开发环境')
  vi.unstubAllGlobals()
})

test('members read one another, and what is written without a network arrives once', async () => {
  const { session, phone } = await openFamily()
  await phone.write(draftOf('高铁票'))
  await session.pullDrafts()
  area.isDown = true
  await session.saveDraft(draftOf('年夜饭定金'))
  await expect(session.flushDrafts()).rejects.toThrow('网络连接异常')

  const later = await openSession()
  expect(await later.readDrafts()).toMatchObject([
    { pending: true, draft: { notes: '年夜饭定金', participants: ['爸爸', '妈妈'] } },
    { seq: 1, pending: false, draft: { notes: '高铁票' } },
  ])
  area.isDown = false
  expect(await later.flushDrafts()).toBe(1)
  expect(await later.flushDrafts()).toBe(0)
  await later.pullDrafts()
  expect(await notesOf(later)).toEqual(['年夜饭定金', '高铁票'])
  expect(JSON.stringify([area.packets, area.sent])).not.toContain('定金')
})

test('a draft under an old key holds nothing up, and is written anew once it is sure that it never arrived', async () => {
  const { session, phone } = await openFamily()
  const pendingOf = async () =>
    (await session.readDrafts()).map(({ draft, pending, is_outdated }) => [
      draft?.notes,
      pending,
      is_outdated,
    ])
  await session.saveDraft(draftOf('回执丢了'))
  area.isMute = true
  await expect(session.flushDrafts()).rejects.toThrow('网络连接异常')
  area.isMute = false
  const forgotten = await session.saveDraft(draftOf('没有发出'))
  await session.rotate({ [phone.device_id]: phone.fingerprint })
  expect(await session.flushDrafts()).toBe(0)
  await session.saveDraft(draftOf('新密钥'))
  expect(await pendingOf()).toContainEqual(['没有发出', true, false])

  expect(await session.flushDrafts()).toBe(1)
  await session.pullDrafts()
  expect(await pendingOf()).toEqual([
    ['新密钥', false, false],
    ['回执丢了', false, false],
    ['没有发出', true, true],
  ])
  // Two pages offer it, and both are pressed.
  await Promise.all([session.renewDraft(forgotten), session.renewDraft(forgotten)])
  expect(await session.flushDrafts()).toBe(1)
  expect(await notesOf(session)).toEqual(['没有发出', '新密钥', '回执丢了'])
})

test('a server from an older backup gets new keys until nobody who was shut out holds one', async () => {
  const { session, phone } = await openFamily()
  await session.saveDraft(draftOf('第一版'))
  await session.flushDrafts()
  const backup = structuredClone({ epoch: area.epoch, holders: area.holders, envelopes: area.envelopes })
  await session.rotate({})
  await session.saveDraft(draftOf('第二版'))
  await session.flushDrafts()
  expect(area.epoch).toBe(2)

  Object.assign(area, backup, { packets: area.packets.slice(0, 1) })
  expect(await session.refresh()).toMatchObject({ epoch: 1, approved: true, rotation_required: true })
  const later = await openSession()
  await expect(later.saveDraft(draftOf('旧钥匙'))).rejects.toThrow('密钥需轮换')
  await later.rotate({ [phone.device_id]: phone.fingerprint })
  expect(area.epoch).toBe(3)
  await phone.write(draftOf('第三版'))
  await later.pullDrafts()
  expect((await notesOf(later)).sort()).toEqual(['第一版', '第三版', '第二版'])
})

test('what a server from an older backup has lost of the drafts goes there once more', async () => {
  const { session, phone } = await openFamily()
  await session.saveDraft(draftOf('年夜饭定金'))
  await session.flushDrafts()
  await phone.write(draftOf('高铁票'))
  await session.pullDrafts()
  const [mine] = area.packets.splice(0)
  await session.pullDrafts()
  expect(area.packets).toEqual([mine])
})

type Lie = (state: EncryptedBookState) => Partial<EncryptedBookState> | Promise<object>

const WRONG_KEYS = '设备公钥与指纹不一致，已停止密钥分发；请核对原设备'

test.each<[string, string, Lie]>([
  [
    'a foreign key under the own id',
    WRONG_KEYS,
    ({ devices: [own, phone] }) => ({ devices: [{ ...phone!, device_id: own!.device_id }, phone!] }),
  ],
  [
    'a changed fingerprint',
    WRONG_KEYS,
    ({ devices: [own, phone] }) => ({ devices: [own!, { ...phone!, fingerprint: own!.fingerprint }] }),
  ],
  [
    'other keys of a phone that was verified',
    '核验后的设备公钥已变化，请重新当面核对指纹后确认',
    ({ devices: [own, phone] }) => ({
      devices: [own!, { ...own!, device_id: phone!.device_id, fingerprint: own!.fingerprint }],
    }),
  ],
  ['a phone less', '所选设备已变化，请重新核验指纹', ({ devices }) => ({ devices: devices.slice(0, 1) })],
  ['another book', '加密协作账本不一致', () => ({ book_id: 'book-2' })],
  [
    'an old key as a new one',
    '密钥信封格式错误',
    ({ envelopes: [envelope] }) => ({ epoch: 2, envelopes: [{ ...envelope!, epoch: 2 }] }),
  ],
  [
    'a key of 31 bytes',
    '密钥信封格式错误',
    async ({ devices: [own] }) => ({
      epoch: 2,
      envelopes: [{ epoch: 2, wrapped_key: await wrap(own!.encryption_jwk, new Uint8Array(31)) }],
    }),
  ],
])('a server that tells of %s gets no key and destroys nothing', async (_lie, sentence, lie) => {
  const { session, phone } = await openFamily()
  await session.saveDraft(draftOf('年夜饭'))
  area.twist.state = async (state) => ({ ...state, ...(await lie(state)) })
  await expect(session.rotate({ [phone.device_id]: phone.fingerprint })).rejects.toThrow(sentence)
  expect(area.epoch).toBe(1)

  area.twist.state = (state) => state
  const later = await openSession()
  expect(await notesOf(later)).toEqual(['年夜饭'])
  expect(await later.flushDrafts()).toBe(1)
})

async function wrap(jwk: JsonWebKey, bytes: Uint8Array<ArrayBuffer>) {
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('jwk', jwk, rsa, false, ['encrypt'])
  return base64UrlEncode(new Uint8Array(await crypto.subtle.encrypt(rsa, key, bytes)))
}

const UNSIGNED = '密文设备签名验证失败'

test.each<[string, string, (packet: ServedPacket, other: ServedPacket) => object]>([
  ['with one member more', UNSIGNED, () => ({ urgent: true })],
  ['by another signer', UNSIGNED, (_packet, other) => ({ signing_jwk: other.signing_jwk })],
  ['of another epoch', '此设备没有该历史密钥；需要原已核验设备读取', () => ({ epoch: 7 })],
  ['with the text of another', UNSIGNED, (_packet, { ciphertext }) => ({ ciphertext })],
  ['without its signer', '缺少发送设备签名公钥', () => ({ signing_jwk: undefined })],
])('a packet %s shows an error, and the others are read', async (_what, error, change) => {
  const { session, phone } = await openFamily()
  await session.saveDraft(draftOf('年夜饭'))
  await session.flushDrafts()
  await phone.write(draftOf('高铁票'))
  area.twist.page = ({ packets: [own, foreign], ...page }) => ({
    ...page,
    packets: [own!, { ...foreign!, ...change(foreign!, own!) }],
  })
  await session.pullDrafts()
  expect(await notesOf(session)).toEqual([error, '年夜饭'])
})

test('what a member encrypted is checked like what is written here', async () => {
  const { session, phone } = await openFamily()
  await phone.write({ ...draftOf('零元'), amount_minor: 0 })
  await phone.write(null)
  await phone.write(draftOf('高铁票'))
  await session.pullDrafts()
  const odd = '加密草稿金额、币种或成员格式无效'
  expect(await notesOf(session)).toEqual(['高铁票', odd, odd])
  await expect(session.saveDraft({ ...draftOf(''), participants: [''] })).rejects.toThrow(odd)
})

test('nothing takes the place of a draft that is here, and a page that repeats itself ends', async () => {
  const { session, phone } = await openFamily()
  const mine = await session.saveDraft(draftOf('年夜饭'))
  await phone.write(draftOf('高铁票'))
  area.twist.page = (page) => ({
    ...page,
    packets: page.packets.map((one) => ({ ...one, mutation_id: mine })),
  })
  await session.pullDrafts()
  expect(await session.readDrafts()).toMatchObject([{ pending: true, draft: { notes: '年夜饭' } }])

  area.twist.page = (page) => ({ ...page, packets: area.packets, has_more: true })
  await expect(session.pullDrafts()).rejects.toThrow('加密游标未推进')
})

test.each(['notes', 'signing_jwk'])(
  'a draft that arrived with altered %s is read once it comes whole',
  async (part) => {
    const { session, phone } = await openFamily()
    await phone.write(draftOf('高铁票'))
    const altered = part === 'notes' ? { ciphertext: 'AAAA' } : { signing_jwk: area.devices[0]!.signing_jwk }
    area.twist.page = (page) => ({ ...page, packets: page.packets.map((one) => ({ ...one, ...altered })) })
    await session.pullDrafts()
    expect(await notesOf(session)).toEqual(['密文设备签名验证失败'])
    area.twist.page = (page) => page
    await session.pullDrafts()
    expect(await notesOf(session)).toEqual(['高铁票'])
  },
)

test.each(['encrypt', 'sign'] as const)(
  'whoever opens another book at the step %s leaves nothing in it',
  async (step) => {
    const { session } = await openFamily()
    const work = crypto.subtle[step].bind(crypto.subtle) as (...given: unknown[]) => Promise<ArrayBuffer>
    vi.spyOn(crypto.subtle, step).mockImplementationOnce((...given: unknown[]) => {
      setActiveBook('book-2')
      return work(...given)
    })
    await expect(session.saveDraft(draftOf('年夜饭'))).rejects.toThrow('加密会话已锁定')
    setActiveBook(BOOK)
    expect(await notesOf(await openSession())).toEqual([])
  },
)
