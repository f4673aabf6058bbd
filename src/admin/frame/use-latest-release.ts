import { computed, shallowRef, watch } from 'vue'
import { APP_DEFAULT_VERSION_CODE, APP_DEFAULT_VERSION_NAME } from '@/base/release'
import { checkAppVersion } from '@/link/releases/releases'
import type { AppVersionRecord } from '@/protocol/releases'
import { useAnswer } from '@/ui/use-answer'
import { shared } from '../kept'
import type { Badge } from '../pages'
import { useNavigation } from '../use-navigation'
import { parsePublishedVersion, pickLatestPublishedVersion } from './published-version'

/** The newest release that people are offered on any platform; until one is known, the release of this page. */
export const useLatestRelease = shared(() => {
  /** All releases, once their page has read them. From then on nobody has to ask. */
  const adminVersionsList = shallowRef<AppVersionRecord[]>()
  const { answer, again } = useAnswer(() => (adminVersionsList.value ? undefined : checkAppVersion(0, 'all')))
  const published = computed(() =>
    adminVersionsList.value
      ? pickLatestPublishedVersion(adminVersionsList.value)
      : parsePublishedVersion(answer.value?.latest_version),
  )
  watch(useNavigation().openings, () => published.value ?? again())

  const latestReleaseVersionName = computed(
    () => published.value?.name ?? APP_DEFAULT_VERSION_NAME.replace(/^v/i, ''),
  )
  const latestReleaseVersionCode = computed(() => published.value?.code ?? APP_DEFAULT_VERSION_CODE)
  const latestReleaseVersionSource = computed(() => (published.value ? 'published' : 'bundled'))
  const latestReleaseVersionTitle = computed(() =>
    published.value ? '最新已发布版本（全部平台）' : '尚未获取线上发布信息，显示当前网页构建版本',
  )

  return {
    adminVersionsList,
    latestReleaseVersionName,
    latestReleaseVersionCode,
    latestReleaseVersionSource,
    latestReleaseVersionTitle,
  }
})

export function useReleaseBadge() {
  const { latestReleaseVersionName, latestReleaseVersionSource, latestReleaseVersionTitle } =
    useLatestRelease()
  return computed((): Badge => {
    const inHub = `v${latestReleaseVersionName.value}`
    const short = latestReleaseVersionSource.value === 'published' ? inHub : `页面 ${inHub}`
    return { short, inHub, title: latestReleaseVersionTitle.value }
  })
}
