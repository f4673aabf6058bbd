/*
 * Checks loopback addresses, the app's own scheme, HTTPS, and plain HTTP within a home network,
 * which does not count as this device.
 */
import { expect, test } from 'vitest'
import { serverLine } from './server-line'

test.each([
  ['http://localhost:8008', '本机'],
  ['http://127.0.0.1:8008', '本机'],
  ['coinquill-api://local', '本机'],
  ['https://books.example', 'HTTPS'],
  ['http://192.168.1.20:8008', 'HTTP'],
])('the way to %s is called %s', (base, name) => {
  expect(serverLine(base).name).toBe(name)
})
