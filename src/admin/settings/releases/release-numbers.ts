import type { AppVersionRecord } from '@/protocol/releases'

type Numbered = Pick<AppVersionRecord, 'version_code' | 'version_name'>

/** Of the first upload, as long as there is no release at all. */
const FIRST_PACKAGE = { version_code: 228, version_name: 'v2.0.17' }
const FIRST_ENTRY_CODE = 204

const findNewest = (releases: readonly Numbered[]) =>
  releases.reduce<Numbered | undefined>(
    (newest, one) => (newest && newest.version_code >= one.version_code ? newest : one),
    undefined,
  )

/** For a release that is entered by hand: its name follows from its code, so that 1234 is v12.3.4. */
export function nextEntry(releases: readonly Numbered[]): Numbered {
  const newest = findNewest(releases)
  const version_code = newest ? newest.version_code + 1 : FIRST_ENTRY_CODE
  const [major, minor, patch] = [
    Math.floor(version_code / 100),
    Math.floor(version_code / 10) % 10,
    version_code % 10,
  ]
  return { version_code, version_name: `v${major}.${minor}.${patch}` }
}

/** For a package: its name follows that of the newest release. */
export function nextPackage(releases: readonly Numbered[]): Numbered {
  const newest = findNewest(releases)
  if (!newest) return FIRST_PACKAGE
  const version_code = newest.version_code + 1
  const found = /(\d+)\.(\d+)\.(\d+)/.exec(newest.version_name)
  if (!found) return { ...FIRST_PACKAGE, version_code }
  const [major, minor, patch] = found.slice(1).map(Number) as [number, number, number]
  return { version_code, version_name: `v${major}.${minor}.${patch + 1}` }
}
