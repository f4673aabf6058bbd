/** A release as the console names it: without the "v" before its number. */
export interface PublishedVersion {
  name: string
  code: number
}

/** Of a record that people are offered. */
export function parsePublishedVersion(record: unknown): PublishedVersion | undefined {
  const { is_published, version_code, version_name } = Object(record)
  const code = /^\d+$/.test(version_code) ? Number(version_code) : 0
  const name = typeof version_name === 'string' ? version_name.trim().replace(/^v/i, '') : ''
  const isNamed = code > 0 && Number.isSafeInteger(code) && name !== ''
  return isNamed && [1, '1', true].includes(is_published) ? { name, code } : undefined
}

export const pickLatestPublishedVersion = (records: readonly unknown[]) =>
  records.map(parsePublishedVersion).reduce((latest, one) => {
    if (!one) return latest
    return latest && latest.code >= one.code ? latest : one
  }, undefined)
