import { generateKeyPairSync, type KeyPairKeyObjectResult } from 'node:crypto'
import { expect, test } from 'vitest'
import { fingerprintOf } from '@/ledger/encrypted/device-keys'
import { isSigned } from '@/ledger/encrypted/signatures'
import type { DeviceRegistration, EncryptedBookState, ServedPacket } from '@/protocol/encrypted'
import { createEncryptedDevice } from '../testing/encrypted-device'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()
const DEVICES = '/api/v1/encrypted/devices'

/** A phone of someone who opens the encrypted drafts of a book, and what they do there. */
async function openPhone(person: Person, bookId: string) {
  const device = await createEncryptedDevice(person.user.id)
  const path = `/api/v1/encrypted/books/${bookId}`
  const ask = (what: string, question = '') => person.get(`${path}/${what}?device_id=${device.id}${question}`)
  const post = (what: string, body: object) => person.post(`${path}/${what}`, body)
  const state = async (): Promise<EncryptedBookState> => (await ask('state')).body
  const phone = {
    ...device,
    person,
    ask,
    post,
    state,
    /** Gives the next key to this phone and the others. */
    share: async (...others: { id: string }[]) => {
      const ids = [device, ...others].map(({ id }) => id)
      return post('keys', await device.rotate(await state(), ids))
    },
    ban: async ({ id }: { id: string }) => post('revoke', await device.revoke(await state(), id)),
    send: async (text?: string) => post('packets', await device.write(await state(), text)),
    read: (since = 0, limit = 100) => ask('packets', `&since_seq=${since}&limit=${limit}`),
  }
  expect((await person.post(DEVICES, await device.register())).status).toBe(200)
  await state()
  return phone
}

/** A family with a phone each. The owner has given nobody a key yet. */
async function openFamily() {
  const [ming, lin] = [await household.register(), await household.register()]
  await join(lin, await invite(ming, { default_role: 'viewer' }))
  return { owner: await openPhone(ming, ming.bookId), member: await openPhone(lin, ming.bookId) }
}

test('members exchange what the owner has verified their phones for', async () => {
  const { owner, member } = await openFamily()
  expect(await owner.state()).toMatchObject({ epoch: 0, owner: true, approved: false, envelopes: [] })
  expect((await owner.send()).status).toBe(409)

  expect((await owner.share()).status).toBe(200)
  const waiting = { epoch: 1, owner: false, approved: false, rotation_required: false, envelopes: [] }
  expect(await member.state()).toMatchObject(waiting)
  expect((await member.send()).status).toBe(409)

  expect((await owner.share(member)).status).toBe(200)
  const state = await member.state()
  expect(state).toMatchObject({ epoch: 2, approved: true, envelopes: [{ epoch: 2 }] })
  expect((await owner.state()).envelopes.map(({ epoch }) => epoch)).toEqual([1, 2])
  const { name, encryption_jwk, signing_jwk } = await owner.register()
  expect(state.devices).toHaveLength(2)
  expect(state.devices).toContainEqual({
    device_id: owner.id,
    user_id: owner.person.user.id,
    name,
    fingerprint: await fingerprintOf({ encryption_jwk, signing_jwk }),
    encryption_jwk,
    signing_jwk,
  })

  const book_id = owner.person.bookId
  for (const [index, phone] of [owner, member, owner].entries()) {
    expect(await phone.send()).toMatchObject({ status: 200, body: { book_id, seq: index + 1 } })
  }
  const first = (await member.read(0, 2)).body
  expect(first).toMatchObject({ book_id, has_more: true, packets: [{ seq: 1 }, { seq: 2 }] })
  const last = (await member.read(2, 1)).body
  expect(last).toMatchObject({ has_more: false, packets: [{ seq: 3, device_id: owner.id, signing_jwk }] })
  for (const { seq: _, signing_jwk: key, ...packet } of [
    ...first.packets,
    ...last.packets,
  ] as ServedPacket[]) {
    expect(await isSigned(packet, { op: 'PACKET', book_id }, key)).toBe(true)
  }
})

test('nobody sends while a phone has the key that should have it no longer', async () => {
  const { owner, member } = await openFamily()
  await owner.share(member)
  const { membership_digest } = await owner.state()
  const late = await member.write(await member.state())
  await owner.send()

  // A new phone has no key, and stops nobody.
  const tablet = await openPhone(member.person, owner.person.bookId)
  expect(await owner.state()).toMatchObject({ membership_digest, rotation_required: false })
  expect(await owner.ban(tablet)).toMatchObject({ status: 200 })
  expect(await owner.state()).toMatchObject({ membership_digest, rotation_required: false })

  expect((await owner.ban(member)).status).toBe(200)
  expect(await member.state()).toMatchObject({ approved: false, rotation_required: true, envelopes: [] })
  expect(await owner.state()).toMatchObject({ approved: true, rotation_required: true })
  expect((await owner.state()).membership_digest).not.toBe(membership_digest)
  expect((await member.read()).status).toBe(403)
  expect([(await owner.send()).status, (await member.post('packets', late)).status]).toEqual([409, 409])

  await owner.share()
  expect((await owner.send()).status).toBe(200)
  expect((await member.post('packets', late)).status).toBe(409)
  expect(await member.state()).toMatchObject({ approved: false, rotation_required: false, envelopes: [] })
  expect((await owner.state()).devices.map(({ device_id }) => device_id)).toContain(member.id)

  await owner.share(member)
  expect((await member.state()).envelopes.map(({ epoch }) => epoch)).toEqual([1, 3])
  expect((await member.read()).body.packets).toHaveLength(2)
  expect((await member.send()).status).toBe(200)
})

test('whoever leaves the book gets nothing new', async () => {
  const { owner, member } = await openFamily()
  await owner.share(member)
  const { bookId } = owner.person
  const packet = await member.write(await member.state())
  await member.person.delete(`/api/books/${bookId}/members/${member.person.user.id}`)

  for (const reply of [
    await member.ask('state'),
    await member.read(),
    await member.post('packets', packet),
  ]) {
    expect(reply).toMatchObject({ status: 403, body: { detail: { code: 'BOOK_LEFT' } } })
  }
  expect(await owner.state()).toMatchObject({ rotation_required: true, devices: [{ device_id: owner.id }] })
  expect((await owner.share(member)).status).toBe(409)
  expect((await owner.share()).status).toBe(200)
  expect(await owner.state()).toMatchObject({ rotation_required: false, epoch: 2 })
})

test('what is sent again because its answer was lost is done once', async () => {
  const { owner, member } = await openFamily()
  const twice = async (what: string, body: object) => {
    const answers = [await owner.post(what, body), await owner.post(what, body)]
    expect(answers[0]!.status, answers[0]!.body.detail).toBe(200)
    expect(answers[1]!.body).toEqual(answers[0]!.body)
  }
  // It signs anew each time.
  expect((await owner.person.post(DEVICES, await owner.register())).status).toBe(200)
  await twice('keys', await owner.rotate(await owner.state(), [owner.id, member.id]))
  const packet = await owner.write(await owner.state())
  await twice('packets', packet)
  const revocation = await owner.revoke(await owner.state(), member.id)
  await twice('revoke', revocation)
  expect(await owner.state()).toMatchObject({ epoch: 1, rotation_required: true })

  await owner.share(member)
  expect((await owner.post('packets', packet)).body.seq).toBe(1)
  const { signature: _, ...content } = packet
  const purpose = { op: 'PACKET', book_id: owner.person.bookId } as const
  const other = await owner.signed(purpose, { ...content, ciphertext: 'other' })
  expect((await owner.post('packets', other)).status).toBe(409)
  expect((await owner.read()).body.packets).toHaveLength(1)
  // The phone was verified anew since.
  expect((await owner.post('revoke', revocation)).status).toBe(409)
  expect(await member.state()).toMatchObject({ approved: true })
})

const jwkOf = ({ publicKey }: KeyPairKeyObjectResult) => publicKey.export({ format: 'jwk' })
const rsa = (modulusLength: number) => jwkOf(generateKeyPairSync('rsa', { modulusLength }))

type Keys = Pick<DeviceRegistration, 'encryption_jwk' | 'signing_jwk'>

test.each<[string, number, (keys: Keys) => Partial<Keys>]>([
  ['a short key', 400, () => ({ encryption_jwk: rsa(1024) })],
  ['a long key', 400, () => ({ encryption_jwk: rsa(3072) })],
  ['another exponent', 400, () => ({ encryption_jwk: { e: 'Aw' } })],
  ['another curve', 400, () => ({ signing_jwk: jwkOf(generateKeyPairSync('ec', { namedCurve: 'P-384' })) })],
  ['a private key', 400, () => ({ signing_jwk: { d: 'A'.repeat(43) } })],
  ['a key for more', 400, () => ({ encryption_jwk: { key_ops: ['encrypt', 'wrapKey'] } })],
  ['a point beside the curve', 403, ({ signing_jwk }) => ({ signing_jwk: { x: signing_jwk.y } })],
  ['keys as they should be', 200, () => ({})],
])('a device with %s is answered %i', async (_, status, change) => {
  const person = await household.register()
  const device = await createEncryptedDevice(person.user.id)
  const { signature: _signature, ...sent } = await device.register()
  const { encryption_jwk, signing_jwk } = change(sent)
  const changed = {
    ...sent,
    encryption_jwk: { ...sent.encryption_jwk, ...encryption_jwk },
    signing_jwk: { ...sent.signing_jwk, ...signing_jwk },
  }
  const signed = await device.signed({ op: 'REGISTER', user_id: person.user.id }, changed)
  expect((await person.post(DEVICES, signed)).status).toBe(status)
})

test('a device belongs to one person, with the keys that it came with', async () => {
  const { owner, member } = await openFamily()
  const { id } = owner
  const { person } = member
  expect((await person.post(DEVICES, await owner.register())).status).toBe(403)
  const stolen = await createEncryptedDevice(person.user.id, id)
  expect((await person.post(DEVICES, await stolen.register())).status).toBe(409)
  const changed = await createEncryptedDevice(owner.person.user.id, id)
  expect((await owner.person.post(DEVICES, await changed.register())).status).toBe(409)

  const path = `/api/v1/encrypted/books/${owner.person.bookId}`
  const statusOf = async (question: string) => (await person.get(`${path}/${question}`)).status
  expect(await statusOf(`state?device_id=${id}`)).toBe(403)
  expect(await statusOf(`packets?device_id=${id}&since_seq=0&limit=9`)).toBe(403)
  expect(await statusOf('state?device_id=unknown')).toBe(404)
})

test('keys change as the owner has signed it, for those who were there to see', async () => {
  const { owner, member } = await openFamily()
  const tablet = await openPhone(owner.person, owner.person.bookId)
  const before = await owner.state()
  const elsewhere = { ...before, book_id: member.person.bookId }
  const own = [owner.id]
  const good = await owner.rotate(before, own)
  const [grant] = good.grants
  const outcomes: Record<string, number> = {}
  const note = async (what: string, sent: object, phone = owner) =>
    (outcomes[what] = (await phone.post('keys', sent)).status)

  await note('400 with more than is signed', { ...good, more: 1 })
  await note('400 with a short key', { ...good, grants: [{ ...grant, wrapped_key: 'short' }] })
  await note('403 with another key than signed', {
    ...good,
    grants: (await owner.rotate(before, own)).grants,
  })
  await note('403 signed for another book', await owner.rotate(elsewhere, own))
  await note('403 by a member', await member.rotate(before, [member.id]), member)
  await note("403 with another's device", good, member)
  await note('409 without the own device', await owner.rotate(before, [member.id]))
  await note('409 for a device twice', await owner.rotate(before, [owner.id, owner.id]))
  await note('409 for an unknown device', await owner.rotate(before, [owner.id, 'unknown']))
  await note('409 for another epoch', await owner.rotate({ ...before, epoch: 1 }, own))
  await note('409 two epochs on', await owner.rotate(before, own, { epoch: 2 }))
  await note(
    '409 for other members',
    await owner.rotate({ ...before, membership_digest: '0'.repeat(64) }, own),
  )
  expect(await owner.state()).toEqual(before)
  await note('200 as it should be', good)
  await note('409 from an unverified device', await tablet.rotate(await tablet.state(), [tablet.id]), tablet)
  for (const [what, status] of Object.entries(outcomes)) expect(`${status} ${what.slice(4)}`).toBe(what)

  expect((await tablet.ban(owner)).status).toBe(409)
  expect((await member.ban(owner)).status).toBe(403)
  expect(await owner.state()).toMatchObject({ epoch: 1, approved: true, rotation_required: false })
})

test('the longest draft fits', async () => {
  const { owner } = await openFamily()
  await owner.share()
  // 2000 characters of notes and 50 names of 80, each written as six bytes.
  expect((await owner.send('A'.repeat(Math.ceil((6000 * 6 + 1000) * (4 / 3))))).status).toBe(200)
  expect((await owner.send('A'.repeat(2 ** 16))).status).toBe(413)
})
