import { isOnlyHere } from '@/link/requests/addresses'
import type { ReleaseFields } from '@/protocol/console/releases'
import type { AppVersionRecord } from '@/protocol/releases'
import { nextEntry } from './release-numbers'

const NEWEST_PACKAGE = '/download/禾禾记账.apk'

export type ReleaseForm = ReturnType<typeof newForm>

export function newForm(releases: readonly AppVersionRecord[], origin: string) {
  const { version_code, version_name } = nextEntry(releases)
  // A path opens on every device, each knows the server by an address of its own.
  const download_url = isOnlyHere(origin) ? NEWEST_PACKAGE : origin + NEWEST_PACKAGE
  return {
    // An emptied field gives an empty text.
    version_code: version_code as number | '',
    version_name,
    platform: 'android',
    file_size: '5.0 MB',
    title: '常规体验与系统优化',
    download_url,
    backup_download_url: download_url,
    release_notes: '✨ 新增：系统功能增强\n⚡ 优化：节点网络加速响应\n🐛 修复：部分已知偶发缺陷',
    is_force: false,
    is_published: false,
  }
}

export const formOf = (release: AppVersionRecord): ReleaseForm => ({
  version_code: release.version_code,
  version_name: release.version_name,
  platform: release.platform,
  file_size: release.file_size,
  title: release.title,
  download_url: release.download_url,
  backup_download_url: release.backup_download_url,
  release_notes: release.release_notes,
  is_force: release.is_force === 1,
  is_published: release.is_published === 1,
})

/** Gives nothing as long as something is missing. A release that never had a package needs none now. */
export function readReleaseForm(form: ReleaseForm, needsPackage: boolean): ReleaseFields | undefined {
  const { version_code, version_name, download_url } = form
  if (!version_code || !version_name || (needsPackage && !download_url)) return undefined
  return {
    ...form,
    version_code,
    title: form.title || `${version_name} 版本更新`,
    is_force: form.is_force ? 1 : 0,
    is_published: form.is_published ? 1 : 0,
  }
}
