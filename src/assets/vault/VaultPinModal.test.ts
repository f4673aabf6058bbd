/*
 * Mounts the PIN dialog for a first PIN against a fake server that holds its answer back, and
 * checks that the dialog cannot be closed until that answer is there.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, later, signInHere, until } from '@/link/test-household'
import VaultPinModal from './VaultPinModal.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('nobody leaves before they know whether the new PIN holds', async () => {
  const answer = later<object>()
  const sent = answerRequests({ 'POST /api/v1/portfolio/vault/set-pin': () => answer.promise })
  const page = mount(VaultPinModal, { props: { modelValue: true, mode: 'setup' } })
  const sheet = page.get('[role=dialog]')
  // 1234 fills the first step and the repeated 1234 the second, whose fourth digit sends the
  // request.
  for (const key of '12341234') await sheet.trigger('keydown', { key })
  await until(() => sent.some(({ method }) => method === 'POST'))
  await sheet.trigger('keydown', { key: 'Escape' })
  await page.get('.veil').trigger('click')
  expect(page.emitted('update:modelValue')).toBeUndefined()
  answer.settle({ success: true, vault_token: 'open sesame' })
  await until(() => page.emitted('success') !== undefined)
  // Exactly one closing: the two attempts during the wait were dropped, not saved up for later.
  expect(page.emitted('update:modelValue')).toEqual([[false]])
})
