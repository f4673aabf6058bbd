/*
 * Covers the preferences kept for each user and book, and which answer wins when requests overlap.
 * Reading falls back on the stored copy laid over the defaults, while a change is stored only once
 * the server has answered it.
 */
import { beforeEach, expect, test } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { logout } from '../login/change-login'
import { askForPreferences, fetchPreferences, getCachedPreferences, updatePreferences } from './preferences'
import { CONFLICT } from '../requests/api-errors'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('the last known preferences stand in for a server that is away, each book its own', async () => {
  answerRequests({ 'GET /api/preferences': { sound_enabled: false } })
  expect(await fetchPreferences()).toEqual({ sound_enabled: false })
  answerRequests({ 'GET /api/preferences': refusal(503) })
  // The skin comes from the defaults, which the bare answer above did not include.
  expect(await fetchPreferences()).toMatchObject({ sound_enabled: false, skin_theme: 'amber' })
  expect(await askForPreferences()).toBeUndefined()
  setActiveBook('book-2')
  // Book-2 has no copy of its own, so the default shows. After logging out the copy is not even
  // read.
  expect(getCachedPreferences()).toHaveProperty('sound_enabled', true)
  setActiveBook('book-1')
  logout()
  expect(getCachedPreferences()).toHaveProperty('sound_enabled', true)
})

test('a refused change says why and changes nothing here', async () => {
  answerRequests({ 'PUT /api/preferences': refusal(409, { detail: '徽章已变化' }) })
  await expect(updatePreferences({ hide_amount: true })).rejects.toMatchObject({
    message: '徽章已变化',
    code: CONFLICT,
  })
  expect(getCachedPreferences()).not.toHaveProperty('hide_amount')
})

test('what the server said before a change does not undo it here', async () => {
  const answer = later<object>()
  answerRequests({
    'GET /api/preferences': () => answer.promise,
    'PUT /api/preferences': { hide_amount: true },
  })
  // The read notes the change counter before it waits. The update raises it twice, so the late
  // answer is dropped and the stored answer to the PUT is given instead.
  const asked = fetchPreferences()
  await updatePreferences({ hide_amount: true })
  answer.settle({ hide_amount: false })
  expect(await asked).toHaveProperty('hide_amount', true)
  expect(getCachedPreferences()).toHaveProperty('hide_amount', true)
})
