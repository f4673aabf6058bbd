import { computed } from 'vue'
import { checkAppVersion } from '@/link/releases/releases'
import { APP_DEFAULT_VERSION_CODE, APP_DEFAULT_VERSION_NAME } from '@/base/release'
import { useAnswer } from '@/ui/use-answer'

/** The newest release that people are offered on any platform; until one is known, the release of this page. */
export function useLatestRelease() {
  const { answer } = useAnswer(() => checkAppVersion(0, 'all'))

  const published = computed(() => {
    const release = answer.value?.latest_version
    const isKnown = release?.is_published && release.version_code > 0 && release.version_name.trim()
    return isKnown ? release : undefined
  })
  const latestReleaseVersionName = computed(() =>
    (published.value?.version_name ?? APP_DEFAULT_VERSION_NAME).trim().replace(/^v/i, ''),
  )
  const latestReleaseVersionCode = computed(() => published.value?.version_code ?? APP_DEFAULT_VERSION_CODE)
  const latestReleaseVersionSource = computed(() => (published.value ? 'published' : 'bundled'))
  const latestReleaseVersionTitle = computed(() =>
    published.value ? '最新已发布版本（全部平台）' : '尚未获取线上发布信息，显示当前网页构建版本',
  )

  return {
    latestReleaseVersionName,
    latestReleaseVersionCode,
    latestReleaseVersionSource,
    latestReleaseVersionTitle,
  }
}
