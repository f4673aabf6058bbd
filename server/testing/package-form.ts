import { strToU8, zipSync } from 'fflate'

/** What the console sends to publish a package, in its order. A field without a value is left out. */
export function packageForm(fields: Record<string, string | Blob | undefined> = {}): FormData {
  const form = new FormData()
  const sent = {
    file: new Blob([zipSync({ 'AndroidManifest.xml': strToU8('…'), 'classes.dex': strToU8('code') })]),
    installation_evidence: '{"android": [9, 16]}',
    platform: 'all',
    version_name: 'v2.0.137',
    version_code: '352',
    title: '账单识别更准',
    release_notes: '✨ 截图里的多笔账目一次识别',
    is_force: '0',
    ...fields,
  }
  for (const [name, value] of Object.entries(sent)) if (value !== undefined) form.set(name, value)
  return form
}
