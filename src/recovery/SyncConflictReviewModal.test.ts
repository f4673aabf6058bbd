import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { switchBook } from '@/link/books/books'
import SheetFrame from '@/ui/frames/SheetFrame.vue'
import ConflictReview from './ConflictReview.vue'
import SyncConflictReviewModal from './SyncConflictReviewModal.vue'

vi.mock('@/link/books/books', () => ({ switchBook: vi.fn() }))

test('the sheet can be closed after another book could not be opened', async () => {
  const errorHandler = vi.fn()
  const sheet = mount(SyncConflictReviewModal, {
    props: { modelValue: true, bookId: 'home' },
    global: {
      stubs: { SheetFrame: { template: '<div><slot /></div>' }, ConflictReview: true },
      config: { errorHandler },
    },
  })
  vi.mocked(switchBook).mockRejectedValue(new Error('gone'))
  sheet.getComponent(ConflictReview).vm.$emit('turn', 'trip')
  await flushPromises()
  expect(errorHandler).toHaveBeenCalled()

  sheet.getComponent(SheetFrame).vm.$emit('update:modelValue', false)
  expect(sheet.emitted('update:modelValue')).toEqual([[false]])
})
