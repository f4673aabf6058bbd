import { ref } from 'vue'
import { addressForOthers } from '@/link/people/invitation'
import { isOnlyHere } from '@/link/requests/addresses'
import type { AppVersionRecord } from '@/protocol/releases'
import { kept } from '../../kept'
import { formOf, newForm, type ReleaseForm } from './release-form'

/** The release that is being written, new or old. */
export const useReleaseForm = kept(() => {
  const showVersionModal = ref(false)
  /** None for a new one. */
  const editingVersionId = ref<number>()
  const versionForm = ref<ReleaseForm>()

  function open(form: ReleaseForm, id?: number) {
    versionForm.value = form
    editingVersionId.value = id
    showVersionModal.value = true
  }

  async function openCreateVersionModal(releases: readonly AppVersionRecord[]) {
    const base = await addressForOthers(location.origin)
    open(newForm(releases, isOnlyHere(base) ? '' : base))
  }

  const openEditVersionModal = (release: AppVersionRecord) => open(formOf(release), release.id)

  return { showVersionModal, editingVersionId, versionForm, openCreateVersionModal, openEditVersionModal }
})
