/*
 * Fills in, checks and packs the form by which an app package is uploaded. A new form gets the
 * texts of its target and the number after the newest release. `findPackageGap` must have found
 * nothing before `readPackageForm` is called, since that one takes both files for granted.
 */
import { LARGEST_PACKAGE, PACKAGE_TOO_LARGE } from '@/base/release'
import type { AppVersionRecord } from '@/protocol/releases'
import { nextPackage } from './release-numbers'

/** For whom a package is: for all phones, or for the mini program. */
export type PackageTarget = 'all' | 'mp-weixin'

/**
 * 1 MiB; a file of exactly this size still passes.
 */
const LARGEST_EVIDENCE = 2 ** 20

const TEXTS: Record<PackageTarget, { title: string; notes: string[] }> = {
  all: {
    title: '禾禾记账 通用 Android & 鸿蒙 HarmonyOS 双端正式版',
    notes: ['✨ 移动端注册与登录体验优化', '⚡ 性能提升与对账加载提速', '🐛 修复部分已知偶发缺陷'],
  },
  'mp-weixin': {
    title: '禾禾记账 微信小程序正式版',
    notes: [
      '✨ 微信小程序正式版上线，打开微信就能记账',
      '⚡ 启动更快，账目自动同步',
      '🤝 和家人一起记同一个账本',
      '⌨️ 记账键盘支持连续计算',
    ],
  },
}

export type PackageForm = ReturnType<typeof newPackageForm>

export function newPackageForm(platform: PackageTarget, releases: readonly AppVersionRecord[]) {
  // After 400 named v2.2.9 this proposes 401 and v2.2.10.
  const { version_code, version_name } = nextPackage(releases)
  const { title, notes } = TEXTS[platform]
  return {
    platform,
    version_name,
    // An emptied field gives an empty text.
    version_code: version_code as number | '',
    title: `${title} (${version_name})`,
    release_notes: notes.join('\n'),
    is_force: false,
    apk: undefined as File | undefined,
    /** Proves that the package can be installed over older ones. */
    evidence: undefined as File | undefined,
  }
}

/** What is missing still, in words. */
export function findPackageGap({ apk, evidence, ...form }: PackageForm): string | undefined {
  // The first gap found is the one that is told: the package, then its evidence, then the numbers.
  if (!apk) return '请先选择待上传的 APK 文件'
  if (apk.size > LARGEST_PACKAGE) return PACKAGE_TOO_LARGE
  // Missing evidence and evidence that is too large get the same message.
  const isProved = evidence && evidence.size <= LARGEST_EVIDENCE
  return isProved ? findNumberGap(form) : '请选择同一 APK 的升级安装验证 JSON（不超过 1 MiB）'
}

/**
 * A code of 0 counts as missing, just like an emptied field.
 */
export const findNumberGap = ({
  version_name,
  version_code,
}: Pick<PackageForm, 'version_name' | 'version_code'>) =>
  version_name && version_code ? undefined : '请完整填写版本名与版本号'

export async function readPackageForm(form: PackageForm): Promise<FormData> {
  const body = new FormData()
  body.set('file', form.apk!)
  // Goes out as text, not as a file, and reading it is what makes this function asynchronous.
  body.set('installation_evidence', await form.evidence!.text())
  body.set('platform', form.platform)
  body.set('version_name', form.version_name)
  body.set('version_code', String(form.version_code))
  // An emptied title falls back on the name, as in `v2.0.352 更新`.
  body.set('title', form.title || `${form.version_name} 更新`)
  body.set('release_notes', form.release_notes || '日常优化与更新')
  body.set('is_force', form.is_force ? '1' : '0')
  return body
}
