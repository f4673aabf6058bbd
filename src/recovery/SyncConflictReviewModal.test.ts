import { mount } from '@vue/test-utils'
import { beforeEach, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { open, show } from '@/shell/navigation'
import { setActiveBook } from '@/storage/active-book'
import SyncConflictReviewModal from './SyncConflictReviewModal.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  answerRequests({})
})

test('the review of one book closes when another one opens', async () => {
  show('review')
  const close = () => (open.review = false)
  const sheet = mount(SyncConflictReviewModal, { props: { modelValue: true, 'onUpdate:modelValue': close } })
  setActiveBook('trip')
  await until(() => !open.review)
  sheet.unmount()
})
