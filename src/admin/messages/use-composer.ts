/*
 * Keeps the draft and whether its dialog is open beyond the life of the page; opening through
 * `openCreatePushModal` replaces the draft by an empty one.
 */
import { ref } from 'vue'
import { kept } from '../kept'
import { emptyForm } from './message-form'

/** The message that is being written. */
export const useComposer = kept(() => {
  const createPushForm = ref(emptyForm())
  const showCreatePushModal = ref(false)

  function openCreatePushModal() {
    createPushForm.value = emptyForm()
    showCreatePushModal.value = true
  }

  return { createPushForm, showCreatePushModal, openCreatePushModal }
})
