import { afterEach, expect, test } from 'vitest'
import { consoleAddress } from './console-link'

afterEach(() => void delete window.AndroidBridge)

test.each([
  ['#backyard', '', '/admin-console/#backyard'],
  ['#/backyard', '', '/admin-console/#/backyard'],
  ['#backyard?tab=audit', '', '/admin-console/#backyard?tab=audit'],
  ['#/backyard/users', '', '/admin-console/#/backyard/users'],
  ['', 'modal=backyard', '/admin-console/'],
  ['#backyards', '', undefined],
  ['', 'modal=budget', undefined],
])('%s and %s lead to %s', (fragment, query, address) => {
  expect(consoleAddress(fragment, new URLSearchParams(query))).toBe(address)
})

test('in a shell they lead nowhere', () => {
  window.AndroidBridge = {}
  expect(consoleAddress('#backyard', new URLSearchParams())).toBeUndefined()
})
