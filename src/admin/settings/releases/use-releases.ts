/*
 * Loads all releases, shows them filtered and ten to a page, and deletes them. Filter, page count
 * and page are computed from the answer, so they follow each new list. The list is asked for again
 * after a server build and after a deletion, and is passed on to `useLatestRelease`.
 */
import { computed, reactive, ref, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AppVersionRecord } from '@/protocol/releases'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useLatestRelease } from '../../frame/use-latest-release'
import { kept } from '../../kept'
import { useUnlockedDeed } from '../../privacy/use-unlocked-deed'
import { filterReleases, type ReleaseFilters } from './release-list'
import { useServerBuild } from './use-server-build'

const PAGE_SIZE = 10

const useFilters = kept(() => {
  const filters = reactive<ReleaseFilters>({ keyword: '', platform: 'all', status: 'all' })
  const versionPage = ref(1)
  watch(filters, () => (versionPage.value = 1))
  return { filters, versionPage }
})

/** All releases, also those that nobody is offered yet. */
export function useReleases() {
  const { filters, versionPage: chosenPage } = useFilters()
  const {
    answer: adminVersionsList,
    busy: loadingVersions,
    failure,
    again: loadAdminVersions,
  } = useAnswer(() => ask('GET /api/admin/versions', {}, '获取版本列表失败'))

  const { adminVersionsList: lastKnown } = useLatestRelease()
  // Without an answer the list known before is kept.
  watch(adminVersionsList, (told) => (lastKnown.value = told ?? lastKnown.value))
  // A result that is merely cleared loads nothing.
  watch(useServerBuild().buildResult, (built) => built && loadAdminVersions())

  // Undefined until there is a list, which differs from an empty one where nothing was found.
  const filteredVersions = computed(
    () => adminVersionsList.value && filterReleases(adminVersionsList.value, filters),
  )
  const totalVersionPages = computed(() =>
    Math.max(1, Math.ceil((filteredVersions.value?.length ?? 0) / PAGE_SIZE)),
  )
  const versionPage = computed({
    // A list can shrink below the chosen page. If one of 21 releases is deleted on page 3, two
    // pages are left and the second is shown instead of an empty one.
    get: () => Math.min(chosenPage.value, totalVersionPages.value),
    set: (page) => (chosenPage.value = page),
  })
  // Page 3 of 25 releases asks for 20 to 30 and gets the last five.
  const paginatedVersions = computed(() =>
    filteredVersions.value?.slice((versionPage.value - 1) * PAGE_SIZE, versionPage.value * PAGE_SIZE),
  )

  const { attempt } = useUnlockedDeed()

  async function handleDeleteVersion({ id, version_name, version_code }: AppVersionRecord) {
    await attempt('删除失败', async () => {
      const question = `确定要删除/下架版本 ${version_name} (Build ${version_code}) 吗？`
      // A no ends the attempt before any request.
      if (!(await showAppConfirm(question, '删除版本', '🗑️'))) return
      await ask('DELETE /api/admin/versions/:id', { id: String(id) }, '删除版本失败')
      void showAppAlert('版本已成功删除')
    })
    // Stands outside the attempt, so the list is loaded again after a no as well.
    void loadAdminVersions()
  }

  return {
    filters,
    adminVersionsList,
    loadingVersions,
    failure,
    loadAdminVersions,
    filteredVersions,
    totalVersionPages,
    versionPage,
    paginatedVersions,
    handleDeleteVersion,
  }
}
