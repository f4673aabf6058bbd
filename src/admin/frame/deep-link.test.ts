import { expect, test, vi } from 'vitest'
import { readDeepLink, writeDeepLink } from './deep-link'

const PAGES = {
  cockpit: {},
  users: {},
  members: { tab: 'users' },
  detail: { tab: 'users', ofPerson: true },
  audit: {},
  hub: { tab: 'settings', isHub: true },
  versions: { tab: 'settings' },
  ai: { tab: 'settings' },
  sms: { tab: 'settings' },
}

test.each([
  ['#backyard?tab=cockpit', { page: 'cockpit' }],
  ['#backyard?tab=users', { page: 'users' }],
  ['#backyard?tab=users&sub=members', { page: 'members' }],
  ['#backyard?tab=members', { page: 'members' }],
  ['#backyard?tab=users&sub=detail&user_id=42', { page: 'detail', userId: '42' }],
  ['#backyard?tab=users&sub=detail', { page: 'users' }],
  ['#backyard?tab=detail&user_id=42', undefined],
  ['#backyard?tab=ai', { page: 'ai' }],
  ['#backyard?tab=ai&sub=sms', { page: 'sms' }],
  ['#backyard?tab=settings&sub=versions', { page: 'versions' }],
  ['#backyard?tab=settings&sub=hub', { page: 'hub' }],
  ['#backyard?tab=settings&sub=all', { page: 'versions' }],
  ['#backyard?tab=audit&sub=members', { page: 'audit' }],
  ['#/backyard/?tab=audit', { page: 'audit' }],
  ['#backyard?tab=toString', undefined],
  ['#backyard?tab=skins', undefined],
  ['#backyard?sub=users', undefined],
  ['#backyard', undefined],
  ['', undefined],
])('the link %s leads to %o', (fragment, place) => {
  expect(readDeepLink(fragment, PAGES)).toEqual(place)
})

test('a link to the settings alone leads to their hub on a phone, else to the first page', () => {
  expect(readDeepLink('#backyard?tab=settings', PAGES)).toEqual({ page: 'versions' })
  vi.stubGlobal('innerWidth', 767)
  expect(readDeepLink('#backyard?tab=settings', PAGES)).toEqual({ page: 'hub' })
  vi.unstubAllGlobals()
})

test.each([
  [{ page: 'cockpit' as const }, '#backyard?tab=cockpit'],
  [{ page: 'users' as const }, '#backyard?tab=users&sub=users'],
  [{ page: 'members' as const }, '#backyard?tab=users&sub=members'],
  [{ page: 'detail' as const, userId: 'a&b' }, '#backyard?tab=users&sub=detail&user_id=a%26b'],
  [{ page: 'ai' as const }, '#backyard?tab=settings&sub=ai'],
])('the address of %o is %s, and leads back there', (place, fragment) => {
  expect(writeDeepLink(place, PAGES)).toBe(fragment)
  expect(readDeepLink(fragment, PAGES)).toEqual(place)
})
