import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getAuthToken } from '@/link/login/credentials'
import { applySkin, saveSkinTheme } from '@/link/requests/endpoints'
import { fetchPreferences } from '@/link/preferences/preferences'
import { announce } from '@/platform/events'
import { installSkin, useSkin } from './use-skin'

vi.mock('@/link/login/credentials')
vi.mock('@/link/requests/endpoints')
vi.mock('@/link/preferences/preferences')

const { currentSkinId, currentTheme, selectSkin, applySkinLocally, syncSkinWithCloud } = useSkin()
let stop = () => {}

function signIn(id: string) {
  localStorage.setItem('cq_token', 'local-session:1')
  localStorage.setItem('cq_user', JSON.stringify({ id }))
  announce('auth:login-success', { id })
}

function signOut() {
  localStorage.removeItem('cq_token')
  localStorage.removeItem('cq_user')
  announce('auth:logout')
}

beforeEach(() => {
  vi.resetAllMocks()
  localStorage.clear()
  vi.mocked(fetchPreferences).mockResolvedValue({})
})
afterEach(() => stop())

test('starts with the skin chosen on this device, whatever it was called then', () => {
  stop = installSkin()
  expect(currentSkinId.value).toBe('amber_gold')
  stop()
  localStorage.setItem('cq_skin_selection:guest', 'purple')
  stop = installSkin()
  expect(currentTheme.value.id).toBe('space')
  expect(document.documentElement.dataset.skin).toBe('space')
})

test('every user of the device finds the own skin again', () => {
  stop = installSkin()
  signIn('1')
  applySkinLocally('cherry')
  signOut()
  expect(currentSkinId.value).toBe('amber_gold')
  signIn('2')
  expect(currentSkinId.value).toBe('amber_gold')
  applySkinLocally('matcha')
  signIn('1')
  expect(currentSkinId.value).toBe('cherry')
})

test('a choice holds although the server cannot be reached', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.mocked(applySkin).mockRejectedValue(new Error('offline'))
  vi.mocked(saveSkinTheme).mockRejectedValue(new Error('offline'))
  await selectSkin('cherry')
  expect(currentSkinId.value).toBe('cherry')
  expect(localStorage.getItem('cq_skin_selection:guest')).toBe('cherry')
  expect(saveSkinTheme).toHaveBeenCalledWith('cherry')
})

test.each([
  ['matcha', 'matcha'],
  ['amber', 'amber_gold'],
  ['default', 'cherry'],
  ['purple', 'cherry'],
  [`usr_${'a'.repeat(32)}`, 'cherry'],
])('when the server says %s, the skin is %s', async (choice, skin) => {
  vi.mocked(getAuthToken).mockReturnValue('token')
  vi.mocked(fetchPreferences).mockResolvedValue({ skin_theme: choice })
  applySkinLocally('cherry')
  await syncSkinWithCloud()
  expect(currentSkinId.value).toBe(skin)
})

test('what the server says too late changes nothing', async () => {
  vi.mocked(getAuthToken).mockReturnValue('token')
  let answer!: (preferences: object) => void
  vi.mocked(fetchPreferences).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  applySkinLocally('cherry')
  const asked = syncSkinWithCloud()
  await selectSkin('sunset')
  answer({ skin_theme: 'matcha' })
  await asked
  expect(currentSkinId.value).toBe('sunset')
})
