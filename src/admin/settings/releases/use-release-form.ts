/*
 * Holds the dialog in which a release is written and opens it for a new or an old one. Both ways
 * lead through `open`, which leaves it to `whenUnlocked` to run the change and fills in the form
 * before the dialog is shown.
 */
import { ref, shallowRef } from 'vue'
import type { AppVersionRecord } from '@/protocol/releases'
import { kept } from '../../kept'
import { usePrivacy } from '../../privacy/use-privacy'
import { formOf, newForm, type ReleaseForm } from './release-form'

/** The release that is being written, new or old. */
export const useReleaseForm = kept(() => {
  const showVersionModal = ref(false)
  /** None for a new one. */
  const editingVersion = shallowRef<AppVersionRecord>()
  const versionForm = ref<ReleaseForm>()
  const { whenUnlocked } = usePrivacy()

  const open = (form: ReleaseForm, release?: AppVersionRecord) =>
    whenUnlocked(() => {
      versionForm.value = form
      // Undefined for a new release, which clears the one edited before.
      editingVersion.value = release
      showVersionModal.value = true
    })

  const openCreateVersionModal = (releases: readonly AppVersionRecord[], origin: string) =>
    open(newForm(releases, origin))
  // The form is a copy, so typing does not change the record in the list.
  const openEditVersionModal = (release: AppVersionRecord) => open(formOf(release), release)

  return { showVersionModal, editingVersion, versionForm, openCreateVersionModal, openEditVersionModal }
})
