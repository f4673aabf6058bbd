import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { clearToast, toast } from '@/ui/dialogs/toast'
import { drawInvitation } from './draw-invitation'
import { useInvitation } from './use-invitation'

vi.mock('./draw-invitation', () => ({ drawInvitation: vi.fn() }))

const INFO = {
  invite_code: 'HKWN7T3M',
  invite_count: 3,
  share_url: 'https://hehe.example/?invite=HKWN7T3M#/',
}

let scope = effectScope()
const openPoster = () => scope.run(() => useInvitation(shallowRef(null)))!

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  scope = effectScope()
  vi.mocked(drawInvitation)
    .mockReset()
    .mockResolvedValue(new Blob(['png']))
})
afterEach(() => {
  scope.stop()
  cancelDialog()
  clearToast()
  delete window.AndroidBridge
  vi.unstubAllGlobals()
})

test('without the server the poster has the own code of the person, and no count', async () => {
  localStorage.setItem('cq_user', JSON.stringify({ id: 'user-1', invite_code: 'QWER2345' }))
  localStorage.setItem('cq_last_phone', '13800138000')
  answerRequests({})
  const { code, count, isOnlyHere, copyLink } = openPoster()
  await until(() => isOnlyHere.value)
  expect([code.value, count.value]).toEqual(['QWER2345', undefined])

  vi.stubGlobal('navigator', { userAgent: '' })
  await copyLink()
  expect(globalDialog).toMatchObject({
    title: '邀请口令',
    message: `专属邀请码：QWER2345\n链接：${location.origin}/?invite=QWER2345#/`,
  })
})

test.each([
  ['with its picture', new Blob(['png']), 'data:image/png;base64,cG5n'],
  ['without a picture that could not be drawn', undefined, ''],
])('a phone takes the invitation to a chat, %s', async (_, drawn, picture) => {
  if (!drawn) vi.mocked(drawInvitation).mockRejectedValue(new Error('canvas'))
  const shareImageToChannel = vi.fn()
  window.AndroidBridge = { shareImageToChannel }
  answerRequests({ 'GET /api/auth/invite-info': INFO })
  const { count, share } = openPoster()
  await until(() => count.value === 3)
  await share('moments')
  expect(shareImageToChannel).toHaveBeenCalledWith(
    'moments',
    expect.stringContaining(INFO.share_url),
    picture,
  )
  expect(toast.visible).toBe(false)
})

test('a browser that copies no pictures copies the words', async () => {
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { userAgent: '', clipboard: { writeText } })
  answerRequests({ 'GET /api/auth/invite-info': INFO })
  const { count, copyPoster } = openPoster()
  await until(() => count.value === 3)
  await copyPoster()
  expect(writeText).toHaveBeenCalledWith(
    expect.stringMatching(/邀请码：HKWN7T3M\n.*\nhttps:\/\/hehe\.example/),
  )
  expect(toast.message).toContain('专属邀请链接与口令已成功复制到剪贴板')
})
