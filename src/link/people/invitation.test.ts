/*
 * Checks which address an invitation carries and what others are given in place of a local one.
 * The stored server address completes relative links and replaces a host that only this device can
 * open, while path, query and fragment stay.
 */
import { beforeEach, expect, test } from 'vitest'
import { isOnlyHere } from '../requests/addresses'
import { answerRequests, emptyDevice } from '../test-household'
import { addressForOthers, inviteLink } from './invitation'

const HOME = 'https://home.example'

beforeEach(() => {
  emptyDevice()
  localStorage.setItem('cq_server_api_url', HOME)
})

test.each([
  [undefined, `${HOME}/?invite=HKWN7T3M#/`],
  ['/join?invite=HKWN7T3M#/', `${HOME}/join?invite=HKWN7T3M#/`],
  ['http://localhost:8008/?invite=HKWN7T3M#/', `${HOME}/?invite=HKWN7T3M#/`],
  ['https://hehe.example/?invite=HKWN7T3M#/', 'https://hehe.example/?invite=HKWN7T3M#/'],
])('an invitation to %s leads to %s', (share_url, link) =>
  expect(inviteLink('HKWN7T3M', { share_url })).toBe(link),
)

test.each([
  ['http://localhost:8008', true],
  ['http://127.0.0.1:8008/?invite=HKWN7T3M#/', true],
  ['coinquill-api://local', true],
  ['https://hehe.example', false],
])('that only this device can open %s is %s', (address, answer) => expect(isOnlyHere(address)).toBe(answer))

test('others get the address that the server knows, if this page has none for them', async () => {
  const local = 'http://localhost:8008'
  // Without a share_url from the server there is nothing better to offer, so the local address
  // comes back.
  answerRequests({})
  expect(await addressForOthers(local)).toBe(local)
  answerRequests({ 'GET /api/auth/invite-info': { share_url: 'https://hehe.example/?invite=HKWN7T3M#/' } })
  // Only the origin of the share_url is given, without the query that holds the code.
  expect(await addressForOthers(local)).toBe('https://hehe.example')
  expect(await addressForOthers(HOME)).toBe(HOME)
})
