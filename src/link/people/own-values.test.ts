/*
 * Follows one avatar, stored under its bare name, while two people sign in on the same device in
 * turn.
 */
import { beforeEach, expect, test } from 'vitest'
import { emptyDevice, signInHere } from '../test-household'
import { readOwn, takeOverFormerProfile } from './own-values'

beforeEach(emptyDevice)

test('a profile that was kept for the device goes to the first who signs in, and to nobody else', async () => {
  localStorage.setItem('cq_user_avatar', '🦊')
  // Nobody is signed in yet, so this call must leave the value for the first who is.
  takeOverFormerProfile()
  await signInHere()
  takeOverFormerProfile()
  expect(readOwn('cq_user_avatar')).toBe('🦊')

  await signInHere({ userId: 'user-2', token: 'token-2' })
  takeOverFormerProfile()
  expect(readOwn('cq_user_avatar')).toBe('')
  await signInHere({ token: 'token-3' })
  expect(readOwn('cq_user_avatar')).toBe('🦊')
})
