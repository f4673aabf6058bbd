/*
 * Mounts the picture of a receipt and follows it as books are switched and as syncs end. One test
 * keeps a picture on the device and counts the object URLs given back; the others begin with a
 * picture that can't be fetched yet and let an event bring it.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveReceiptAttachments } from '@/link/sync/receipts'
import { noteSynced } from '@/link/sync/sync-status'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import ReceiptImage from './ReceiptImage.vue'

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:receipt')
})
afterEach(() => vi.restoreAllMocks())

test('a receipt is shown in its own book only, and gives its memory back', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const picture = { blob: new Blob(['小票'], { type: 'image/png' }), filename: 'a.png' }
  const [src] = await saveReceiptAttachments([picture], captureIdentity())
  const receipt = mount(ReceiptImage, { props: { src: src! } })
  const isShown = () => receipt.find('img').exists()
  await until(isShown)
  setActiveBook('book-2')
  await until(() => receipt.text() === '凭证待读取')
  setActiveBook('book-1')
  await until(isShown)
  receipt.unmount()
  // Once when book-2 hid the picture and once when the component was unmounted after it had been
  // shown again.
  expect(revoke).toHaveBeenCalledTimes(2)
})

test.each([
  ['the line is back', () => announce('online')],
  ['a sync has ended', () => announce('sync:completed')],
  ['another device has sent it', noteSynced],
])('a picture that only the server has comes once %s', async (_, sync) => {
  const path = '/api/v1/attachments/7/content'
  const receipt = mount(ReceiptImage, { props: { src: path } })
  await until(() => receipt.text() === '凭证待读取')
  // The answer is set only after the placeholder has appeared, so the picture can't come from the
  // first attempt and must be asked for again by the event.
  answerRequests({ [`GET ${path}`]: new Response('小票', { headers: { 'Content-Type': 'image/png' } }) })
  sync()
  await until(() => receipt.find('img').exists())
})
