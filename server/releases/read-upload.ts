/*
 * Turns the text fields of an upload form into the values of a published release, or refuses with
 * 422 at the first field that does not fit.
 */
import type { ReleaseFields } from '@/protocol/console/releases'
import { Refusal } from '../requests/refusal'

const PLATFORMS = ['all', 'android', 'harmonyos', 'mp-weixin']

export type Upload = ReturnType<typeof readUpload>

/** Reads what a form says of the package that comes with it. */
export function readUpload(texts: Record<string, string>) {
  const { platform = '', version_name = '', installation_evidence: evidence = '' } = texts
  // A missing field gives NaN and an empty one 0; the check below refuses both, as it does 1.5.
  const version_code = Number(texts.version_code)
  if (!PLATFORMS.includes(platform)) throw new Refusal(422, '请说明是哪个平台')
  if (!version_name || !Number.isSafeInteger(version_code) || version_code < 1) {
    throw new Refusal(422, '请完整填写版本名与版本号')
  }
  if (!isJsonObject(evidence)) throw new Refusal(422, '升级安装验证必须是一个 JSON 对象')
  return {
    evidence,
    platform,
    version_name,
    version_code,
    title: texts.title ?? '',
    release_notes: texts.release_notes ?? '',
    is_force: texts.is_force === '1' ? 1 : 0,
    is_published: 1,
    backup_download_url: '',
  } satisfies Partial<ReleaseFields> & { evidence: string }
}

function isJsonObject(text: string): boolean {
  try {
    // `[1]` and `null` parse as well, so the opening brace is what makes it an object. The text
    // itself is kept unparsed.
    return /^\s*\{/.test(text) && Boolean(JSON.parse(text))
  } catch {
    return false
  }
}
