/*
 * Mounts the review layer, lets it settle on one book, then switches the active book and expects
 * the layer to shut by itself and render nothing.
 */
import { expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { open, show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { setActiveBook } from '@/storage/active-book'

test('the review of one book closes when another one opens', async () => {
  emptyDevice()
  await signInHere()
  answerRequests({})
  show('review')
  const sheet = await mountLayer('review')
  await until(() => document.body.textContent!.includes('所有账目已完全对齐'))
  setActiveBook('trip')
  await until(() => !open.review)
  expect(sheet.text()).toBe('')
  sheet.unmount()
})
